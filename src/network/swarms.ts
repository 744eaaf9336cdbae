/** The swarm of an account or closed group: the few service nodes that store its messages. */
import { log } from '../core/log';
import { retry } from '../core/retry';
import { memory } from './memory';
import { handleTimestampOffset } from './network-time';
import { getRandomSnode } from './pool';
import { shuffled } from './random';
import { snodeRpc } from './rpc';
import { isUsableSnode, type Snode } from './snode';
import { getSwarmFromCacheOrDb, updateSwarmFor } from './swarm-cache';

/** With fewer known members the network is asked anew. */
const minSwarmSnodeCount = 3;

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

/** Asks up to four random nodes, each up to four times. */
async function requestSnodesForPubkey(pubKey: string): Promise<Snode[]> {
  const askRandomNode = async () => askRepeatedly(pubKey, await getRandomSnode());
  try {
    return await retry(askRandomNode, {
      retries: 3,
      minTimeoutMs: 100,
      maxTimeoutMs: 4000,
      onFailedAttempt: logFailedAttempt('requestSnodesForPubkeyRetryable'),
    });
  } catch (error) {
    log.error('MivraSnodeAPI::requestSnodesForPubkey - error', error);
    return [];
  }
}

function askRepeatedly(pubKey: string, targetNode: Snode): Promise<Snode[]> {
  return retry(() => requestSnodesFromNode(pubKey, targetNode), {
    retries: 3,
    minTimeoutMs: 100,
    maxTimeoutMs: 2000,
    onFailedAttempt: logFailedAttempt('requestSnodesForPubkeyWithTargetNode'),
  });
}

const logFailedAttempt = (operation: string) => (_: Error, attempt: number, retriesLeft: number) =>
  log.warn(`${operation} attempt #${attempt} failed. ${retriesLeft} retries left...`);

async function requestSnodesFromNode(pubKey: string, targetNode: Snode): Promise<Snode[]> {
  const { status, body } = await snodeRpc({
    method: 'get_mnodes_for_pubkey',
    params: { pubKey },
    targetNode,
    associatedWith: pubKey,
  });
  if (status !== 200) {
    throw new Error('requestSnodesForPubkeyWithTargetNodeRetryable: Invalid status code');
  }
  const reply = JSON.parse(String(body)) as { mnodes?: unknown; t?: unknown } | null;
  if (!Array.isArray(reply?.mnodes)) {
    throw new Error('Invalid json (empty)');
  }
  handleTimestampOffset(reply.t);
  return reply.mnodes.filter(isUsableSnode);
}
