/**
 * Finds the network's time anew when a node refuses ours. Any node's reply sets our idea of that time, so one node with a
 * wrong clock could otherwise cut us off from all the others.
 */
import { log } from '../core/log';
import { allowOnlyOneAtATime } from '../core/promises';
import { handleTimestampOffset } from './network-time';
import { getRandomSnode } from './pool';
import { snodeRpc } from './rpc';
import type { Snode } from './snode';

const ASKED_NODES = 3;

/** Never fails. */
export function checkNetworkTime(): Promise<void> {
  return allowOnlyOneAtATime('checkNetworkTime', async () => {
    const offsets: number[] = [];
    const askRandomNode = async () => {
      const networkTime = await getNetworkTime(await getRandomSnode());
      offsets.push(Date.now() - networkTime);
      // With each answer anew: the last one may take minutes.
      const median = offsets.toSorted((a, b) => a - b)[offsets.length >> 1] ?? 0;
      handleTimestampOffset(Date.now() - median);
      log.info(`The network's time is ${-median} ms ahead of ours, say ${offsets.length} nodes`);
    };
    await Promise.allSettled(Array.from({ length: ASKED_NODES }, askRandomNode));
  });
}

export async function getNetworkTime(snode: Snode): Promise<number> {
  const { body } = await snodeRpc({ method: 'info', params: {}, targetNode: snode });
  const { timestamp } = JSON.parse(String(body));
  if (!timestamp) {
    throw new Error(`getNetworkTime returned invalid timestamp: ${timestamp}`);
  }
  return timestamp;
}
