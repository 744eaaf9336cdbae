/** The network's clock, learned from the timestamps in the nodes' replies: the time base of messages and signatures. */
import { DURATION } from '../core/constants';
import { log } from '../core/log';
import { pageGlobals } from '../core/page-globals';
import { memory } from './memory';
import type { Snode } from './snode';

/** Anything up to here (31 December 2020) is no clock. */
const LATEST_IMPOSSIBLE_TIME = 1_609_419_600_000;

/** `Date` knows none beyond. */
const LAST_TIME = 8.64e15;

/** Of so many clocks the middle one counts: no single node decides what time our messages have. */
const CLOCKS = 3;

/** Nodes refuse what is off by more. */
const MOST_DIFFERENCE_MS = DURATION.MINUTES;

/** By so much no clock is corrected while it runs: it was set, or the computer slept. */
const CLOCK_JUMP_MS = 1000;

let aheadOfPage = Number.NaN;
let pageStoodStill = 0;

/**
 * A clock that nobody sets, and that goes on while the computer sleeps. Of the page's two clocks, each lacks one of these:
 * when they part, the main process knows the truth.
 */
export function getSteadyTime(): number {
  const pageTime = performance.now();
  const ahead = Date.now() - pageTime;
  if (!(Math.abs(ahead - aheadOfPage) < CLOCK_JUMP_MS)) {
    aheadOfPage = ahead;
    pageStoodStill = (pageGlobals.getUptime?.() ?? Date.now()) - pageTime;
  }
  return pageTime + pageStoodStill;
}

/** Takes the time that a node's reply names. */
export function handleTimestampOffset(networkTime: unknown, { pubkey_ed25519 }: Snode): void {
  if (
    typeof networkTime === 'number' &&
    networkTime > LATEST_IMPOSSIBLE_TIME &&
    networkTime < LAST_TIME
  ) {
    memory.clockOffsets.delete(pubkey_ed25519);
    memory.clockOffsets.set(pubkey_ed25519, getSteadyTime() - networkTime);
    const [oldest] = memory.clockOffsets.keys();
    if (oldest && memory.clockOffsets.size > CLOCKS) {
      memory.clockOffsets.delete(oldest);
    }
  }
}

/** Until a node has answered, our own clock stands in for the network's. */
export const isNetworkTimeKnown = (): boolean => memory.clockOffsets.size > 0;

/** Whether our own clock may be wrong, or the few that we have heard: after a start, that is a single one for minutes. */
export const isTimeInDoubt = (): boolean =>
  isNetworkTimeKnown() &&
  memory.clockOffsets.size < CLOCKS &&
  Math.abs(getLatestTimestampOffset()) > MOST_DIFFERENCE_MS;

/** How far the local clock is ahead of the network's, in milliseconds. */
function getLatestTimestampOffset(): number {
  const ahead = Date.now() - getSteadyTime();
  const offsets = [...memory.clockOffsets.values()].map(offset => offset + ahead);
  if (offsets.length === 2) {
    // Between two that disagree, our own clock decides.
    offsets.push(0);
  }
  const middle = offsets.sort((one, other) => one - other)[Math.floor(offsets.length / 2)];
  if (middle === undefined) {
    log.warn('latestTimestampOffset is not set yet');
    return 0;
  }
  return Math.round(middle);
}

export function getNowWithNetworkOffset(): number {
  return Date.now() - getLatestTimestampOffset();
}
