/** Keeps the pool fresh without the seed nodes: what three random nodes agree on replaces it. */
import { log } from '../core/log';
import { retry } from '../core/retry';
import { memory } from './memory';
import { handleTimestampOffset } from './network-time';
import {
  fetchFromSeedWithRetriesAndWriteToDb,
  getSnodePoolFromDBOrFetchFromSeed,
  minSnodePoolCount,
  replaceSnodePool,
} from './pool';
import { shuffled } from './random';
import { snodeRpc } from './rpc';
import { NODE_LIST_PARAMS, type Snode, snodesFromNodeList } from './snode';

/** The least number of nodes that the three lists must have in common. */
const requiredSnodesForAgreement = 2 * minSnodePoolCount;

/** Never fails: when neither the nodes nor the seeds help, the pool stays as it is. */
export async function forceRefreshRandomSnodePool(): Promise<readonly Snode[]> {
  try {
    const pool = await getSnodePoolFromDBOrFetchFromSeed();
    log.info(
      `forceRefreshRandomSnodePool: enough snodes to fetch from them, so we try using them ${pool.length}`,
    );
    await tryToGetConsensusWithSnodesWithRetries();
  } catch (error) {
    log.warn(
      'forceRefreshRandomSnodePool: Failed to fetch snode pool from snodes. Fetching from seed node instead:',
      (error as Error).message,
    );
    await fetchFromSeedWithRetriesAndWriteToDb();
  }
  return memory.snodePool;
}

function tryToGetConsensusWithSnodesWithRetries(): Promise<void> {
  const attempt = async () => {
    const commonNodes = await getSnodePoolFromSnodes();
    log.info(`Got consensus: updating snode list with snode pool length: ${commonNodes.length}`);
    await replaceSnodePool(commonNodes);
  };
  return retry(attempt, {
    retries: 3,
    minTimeoutMs: 1000,
    factor: 1,
    onFailedAttempt: (_, attemptNumber, retriesLeft) =>
      log.warn(
        `tryToGetConsensusWithSnodesWithRetries attempt #${attemptNumber} failed. ${retriesLeft} retries left...`,
      ),
  });
}

async function getSnodePoolFromSnodes(): Promise<Snode[]> {
  const pool = await getSnodePoolFromDBOrFetchFromSeed();
  if (pool.length <= minSnodePoolCount) {
    throw new Error(
      `Cannot get snodes list from snodes; not enough snodes even after refetching from seed', ${pool.length}`,
    );
  }
  const lists = await Promise.all(shuffled(pool).slice(0, 3).map(requestNodeList));
  const commonNodes = intersectNodeLists(lists);
  if (commonNodes.length < requiredSnodesForAgreement) {
    throw new Error(
      `Inconsistent snode pools. We did not get at least ${requiredSnodesForAgreement} in common`,
    );
  }
  return commonNodes;
}

/** Nodes are compared by address; the first list gives the records and their order. */
export function intersectNodeLists([first = [], ...others]: readonly Snode[][]): Snode[] {
  const addressOf = ({ ip, port }: Snode) => `${ip}:${port}`;
  const otherAddresses = others.map(list => new Set(list.map(addressOf)));
  const common = new Map<string, Snode>();
  for (const snode of first) {
    const address = addressOf(snode);
    if (!common.has(address) && otherAddresses.every(addresses => addresses.has(address))) {
      common.set(address, snode);
    }
  }
  return [...common.values()];
}

async function requestNodeList(targetNode: Snode): Promise<Snode[]> {
  const { status, body } = await snodeRpc({
    method: 'torviad_request',
    params: { endpoint: 'get_master_nodes', params: NODE_LIST_PARAMS },
    targetNode,
  });
  if (status !== 200) {
    throw new Error('Invalid result');
  }
  const reply = JSON.parse(String(body)) as {
    result?: { master_node_states?: unknown };
    t?: unknown;
  } | null;
  const states = reply?.result?.master_node_states;
  if (!Array.isArray(states)) {
    throw new Error('getSnodePoolFromSnode - invalid result from snode');
  }
  handleTimestampOffset(reply?.t);
  return snodesFromNodeList(states);
}
