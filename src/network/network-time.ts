/** The network's clock, learned from the timestamps in the nodes' replies: the time base of messages and signatures. */
import { log } from '../core/log';
import { memory } from './memory';

/** Anything up to here (31 December 2020) is no clock. */
const LATEST_IMPOSSIBLE_TIME = 1_609_419_600_000;

/** Takes the time that a node's reply names. The last reply wins. */
export function handleTimestampOffset(networkTime: unknown): void {
  if (typeof networkTime === 'number' && networkTime > LATEST_IMPOSSIBLE_TIME) {
    memory.latestTimestampOffset = Date.now() - networkTime;
  }
}

/** How far the local clock is ahead of the network's, in milliseconds. */
export function getLatestTimestampOffset(): number {
  if (memory.latestTimestampOffset === undefined) {
    log.warn('latestTimestampOffset is not set yet');
    return 0;
  }
  return memory.latestTimestampOffset;
}

export function getNowWithNetworkOffset(): number {
  return Date.now() - getLatestTimestampOffset();
}
