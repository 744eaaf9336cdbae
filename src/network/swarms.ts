/** The swarm of an account or closed group: the few service nodes that store its messages. */
import { DURATION } from '../core/constants';
import { log } from '../core/log';
import { timeout } from '../core/promises';
import { logFailedAttempt, retry } from '../core/retry';
import { memory } from './memory';
import { handleTimestampOffset } from './network-time';
import { getRandomSnodePool } from './pool';
import { intersectNodeLists } from './pool-refresh';
import { shuffled } from './random';
import { snodeRpc } from './rpc';
import { isUsableSnode, type Snode } from './snode';
import { getSwarmFromCacheOrDb, updateSwarmFor } from './swarm-cache';

/** With fewer known members the network is asked anew. */
const minSwarmSnodeCount = 3;

/** A node may never answer. Then another one is asked, and gets twice the time: a slow line needs it. */
const FIRST_PATIENCE_MS = 4 * DURATION.SECONDS;

/** Empty when the swarm is not known and nobody can tell it. */
export async function getSwarmFor(pubkey: string): Promise<Snode[]> {
  const swarm = await getSwarmFromCacheOrDb(pubkey);
  const knownMembers = memory.snodePool.filter(snode => swarm.includes(snode.pubkey_ed25519));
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
  let patienceMs = FIRST_PATIENCE_MS / 2;
  const attempt = async () => {
    patienceMs *= 2;
    const answers = shuffled(await getRandomSnodePool())
      .slice(0, 3)
      .map(node => requestSnodesForPubkeyWithTargetNode(pubKey, node, abort.signal));
    const members = intersectNodeLists(await timeout(Promise.all(answers), patienceMs));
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

/** Asks the node up to four times. */
function requestSnodesForPubkeyWithTargetNode(
  pubKey: string,
  targetNode: Snode,
  abortHandle: AbortSignal,
): Promise<Snode[]> {
  return retry(
    () => requestSnodesForPubkeyWithTargetNodeRetryable(pubKey, targetNode, abortHandle),
    {
      retries: 3,
      minTimeoutMs: 100,
      maxTimeoutMs: 2000,
      onFailedAttempt: logFailedAttempt('requestSnodesForPubkeyWithTargetNode'),
    },
  );
}

async function requestSnodesForPubkeyWithTargetNodeRetryable(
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
    throw new Error('requestSnodesForPubkeyWithTargetNodeRetryable: Invalid status code');
  }
  let reply: { mnodes?: unknown; t?: unknown } | null;
  try {
    reply = JSON.parse(String(body));
  } catch {
    throw new Error('Invalid json');
  }
  if (!Array.isArray(reply?.mnodes)) {
    throw new Error('Invalid json (empty)');
  }
  handleTimestampOffset(reply.t, targetNode);
  return reply.mnodes.filter(isUsableSnode);
}
