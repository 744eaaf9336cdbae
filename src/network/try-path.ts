/** Tells a failing path from a failing node behind it: asks another node over the same path. */
import { sleepFor } from '../core/promises';
import type { HttpResponse } from '../shell/http';
import { encodeCall, LONGEST_TEST_REPLY, postToNode } from './direct-requests';
import { memory } from './memory';
import { getSteadyTime } from './network-time';
import { buildOnionGuardNodePayload, openOnionReply } from './onion-layers';
import { pickRandom } from './random';
import type { OnionPath, Snode } from './snode';

/** As long as any request may take: on a slow line all paths are slow. */
const TRIAL_TIMEOUT_MS = 25_000;

/** A line that comes back within this time drops connections without any fault of the guard. */
const LONGEST_INTERRUPTION_MS = 2000;

/** Whether a node drawn at random, but not the one that was asked, answers over the path. Only it can seal its reply. */
export async function carriesRequests(path: OnionPath, askedEd25519?: string): Promise<boolean> {
  const busy = new Set([askedEd25519, ...path.map(snode => snode.pubkey_ed25519)]);
  const others = memory.snodePool.filter(snode => !busy.has(snode.pubkey_ed25519));
  const snode = pickRandom(others) as Snode;
  const body = encodeCall('info', {});
  try {
    const { payload, replyKey } = await buildOnionGuardNodePayload(path, {
      kind: 'snode',
      snode,
      body,
    });
    const response = await postOverInterruptions(path[0] as Snode, payload);
    await openOnionReply(replyKey, response.body);
    return true;
  } catch {
    return false;
  }
}

async function postOverInterruptions(guard: Snode, body: Uint8Array): Promise<HttpResponse> {
  const end = getSteadyTime() + LONGEST_INTERRUPTION_MS;
  while (true) {
    try {
      return await postToNode(guard, '/onion_req/v2', {
        body,
        timeoutMs: TRIAL_TIMEOUT_MS,
        maxBodyBytes: LONGEST_TEST_REPLY,
      });
    } catch (error) {
      if (getSteadyTime() > end) {
        throw error;
      }
      await sleepFor(200);
    }
  }
}
