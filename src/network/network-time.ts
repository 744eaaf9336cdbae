/** The network's clock, learned from the timestamps in the nodes' replies: the time base of messages and signatures. */
import { log } from '../core/log';
import { memory } from './memory';
import type { Snode } from './snode';

/** Anything up to here (31 December 2020) is no clock. */
const LATEST_IMPOSSIBLE_TIME = 1_609_419_600_000;

/** Of so many clocks the middle one counts: no single node decides what time our messages have. */
const CLOCKS = 3;

/** Takes the time that a node's reply names. */
export function handleTimestampOffset(networkTime: unknown, { pubkey_ed25519 }: Snode): void {
  if (typeof networkTime === 'number' && networkTime > LATEST_IMPOSSIBLE_TIME) {
    memory.clockOffsets.delete(pubkey_ed25519);
    memory.clockOffsets.set(pubkey_ed25519, Date.now() - networkTime);
    const [oldest] = memory.clockOffsets.keys();
    if (oldest && memory.clockOffsets.size > CLOCKS) {
      memory.clockOffsets.delete(oldest);
    }
  }
}

/** How far the local clock is ahead of the network's, in milliseconds. */
export function getLatestTimestampOffset(): number {
  const offsets = [...memory.clockOffsets.values()];
  if (offsets.length === 2) {
    // Between two that disagree, our own clock decides.
    offsets.push(0);
  }
  const middle = offsets.sort((one, other) => one - other)[Math.floor(offsets.length / 2)];
  if (middle === undefined) {
    log.warn('latestTimestampOffset is not set yet');
    return 0;
  }
  return middle;
}

export function getNowWithNetworkOffset(): number {
  return Date.now() - getLatestTimestampOffset();
}
