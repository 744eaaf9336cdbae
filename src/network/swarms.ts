/** The swarm of an account or closed group: the few service nodes that store its messages. */
import { DURATION } from '../core/constants';
import { log } from '../core/log';
import { timeout } from '../core/promises';
import { readJson } from '../core/read-json';
import { AbortRetryError, logFailedAttempt, retry } from '../core/retry';
import { isLineSilent } from './failures';
import { ERROR_CODE_NO_CONNECT } from './guards';
import { handleTimestampOffset } from './network-time';
import { getRandomSnodePool } from './pool';
import { intersectNodeLists } from './pool-refresh';
import { shuffled } from './random';
import { snodeRpc } from './rpc';
import { isUsableSnode, type Snode } from './snode';
import { getSwarmFromCacheOrDb, updateSwarmFor } from './swarm-cache';

/** With fewer known members the network is asked anew. */
const minSwarmSnodeCount = 3;

/** A node that takes longer may never answer: another one is asked as well. A slow line gets twice the time at each. */
const FIRST_PATIENCE_MS = DURATION.SECONDS;
/** In the place of one. */
const MOST_ASKED = 5;

/** Empty when the swarm is not known and nobody can tell it. */
export async function getSwarmFor(pubkey: string): Promise<Snode[]> {
  const swarm = await getSwarmFromCacheOrDb(pubkey);
  const pool = swarm.length > 0 ? await getRandomSnodePool() : [];
  const knownMembers = pool.filter(snode => swarm.includes(snode.pubkey_ed25519));
  if (knownMembers.length >= minSwarmSnodeCount) {
    return knownMembers;
  }
  const members = shuffled(await requestSnodesForPubkey(pubkey));
  await updateSwarmFor(pubkey, members);
  return members;
}

/** Empty when no node could tell. */
export async function requestSnodesForPubkey(pubKey: string): Promise<Snode[]> {
  try {
    return await requestSnodesForPubkeyRetryable(pubKey);
  } catch (error) {
    log.error('MivraSnodeAPI::requestSnodesForPubkey - error', error);
    return [];
  }
}

/** What three random nodes agree on: one that lies about a swarm could keep all of its messages. Tries up to four times. */
async function requestSnodesForPubkeyRetryable(pubKey: string): Promise<Snode[]> {
  const abort = new AbortController();
  const attempt = async () => {
    const nodes = shuffled(await getRandomSnodePool());
    // Each from nodes of its own: no single one answers twice.
    const answers = [0, 1, 2].map(() =>
      askAnyOf(nodes.splice(0, MOST_ASKED), pubKey, abort.signal),
    );
    const members = intersectNodeLists(await Promise.all(answers));
    if (members.length === 0) {
      throw new Error('Three nodes do not agree on a swarm');
    }
    return members;
  };
  try {
    return await retry(attempt, {
      retries: 3,
      minTimeoutMs: 100,
      maxTimeoutMs: 4000,
      onFailedAttempt: logFailedAttempt('requestSnodesForPubkeyRetryable'),
    });
  } finally {
    abort.abort();
  }
}

/** The first answer. Whenever a node fails or lets us wait, the next one is asked: many of those that we know may be gone. */
async function askAnyOf(
  nodes: readonly Snode[],
  pubKey: string,
  abortHandle: AbortSignal,
): Promise<Snode[]> {
  const answers: Promise<Snode[]>[] = [];
  let patienceMs = FIRST_PATIENCE_MS;
  for (const node of nodes) {
    answers.push(requestSnodesForPubkeyWithTargetNode(pubKey, node, abortHandle));
    try {
      return await timeout(Promise.any(answers), patienceMs);
    } catch (error) {
      const failures: readonly Error[] = error instanceof AggregateError ? error.errors : [];
      const isOffline = failures.some(({ message }) => message === ERROR_CODE_NO_CONNECT);
      if (isOffline || isLineSilent()) {
        // To ask all the others as well would only keep the machine busy.
        throw new AbortRetryError(ERROR_CODE_NO_CONNECT);
      }
      patienceMs *= 2;
    }
  }
  throw new Error('No node tells the swarm');
}

async function requestSnodesForPubkeyWithTargetNode(
  pubKey: string,
  targetNode: Snode,
  abortHandle: AbortSignal,
): Promise<Snode[]> {
  const { status, body } = await snodeRpc({
    method: 'get_mnodes_for_pubkey',
    params: { pubKey },
    targetNode,
    associatedWith: pubKey,
    abortHandle,
  });
  if (status !== 200) {
    throw new Error('requestSnodesForPubkeyWithTargetNode: Invalid status code');
  }
  let reply: { mnodes?: unknown; t?: unknown } | null;
  try {
    reply = readJson(String(body));
  } catch {
    throw new Error('Invalid json');
  }
  if (!Array.isArray(reply?.mnodes)) {
    throw new Error('Invalid json (empty)');
  }
  handleTimestampOffset(reply.t, targetNode);
  return reply.mnodes.filter(isUsableSnode);
}
