import { beforeEach, expect, test, vi } from 'vitest';
import { makeSnodes } from '../../tests/support/network';
import { pageGlobals } from '../core/page-globals';
import { forgetNetwork } from './memory';
import { getNowWithNetworkOffset, handleTimestampOffset } from './network-time';
import type { Snode } from './snode';

const NOW = 1_800_000_000_000;
const nodes = makeSnodes(4);

let uptime: number;

beforeEach(() => {
  forgetNetwork();
  uptime = 5000;
  pageGlobals.getUptime = () => uptime;
  vi.useFakeTimers({ now: NOW });
  return () => vi.useRealTimers();
});

test.each<[string, [node: number, ahead: unknown][], number]>([
  ['of nobody', [], 0],
  ['of the only node asked', [[0, 300]], 300],
  [
    'of our own clock, when two disagree',
    [
      [0, 300],
      [1, -5],
    ],
    0,
  ],
  [
    'of two that agree',
    [
      [0, 300],
      [1, 301],
    ],
    300,
  ],
  [
    'of all but the one that is wrong',
    [
      [0, 2],
      [1, 1],
      [2, 900],
    ],
    2,
  ],
  [
    'of others, however often one tells its own',
    [
      [0, 2],
      [1, 1],
      [2, 900],
      [2, 900],
      [2, 900],
    ],
    2,
  ],
  [
    'of the latest, after our clock was changed',
    [
      [0, 0],
      [1, 0],
      [2, 0],
      [3, 900],
      [2, 900],
    ],
    900,
  ],
])('the time %s counts', (_, replies, expected) => {
  for (const [node, ahead] of replies) {
    handleTimestampOffset(NOW + Number(ahead), nodes[node] as Snode);
  }
  expect(getNowWithNetworkOffset() - NOW).toBe(expected);
});

test.each([undefined, 0, '1900000000000', 1_609_419_600_000, 2 ** 53])('%j is no time', time => {
  handleTimestampOffset(time, nodes[0] as Snode);
  expect(getNowWithNetworkOffset()).toBe(NOW);
});

test.each([
  ['is set forward by an hour', 3_600_000, 0],
  ['is set back by an hour', -3_600_000, 0],
  ['stays right while the computer sleeps for an hour', 3_600_000, 3_600_000],
])("the network's time is known still when our clock %s", (_, jump, asleep) => {
  handleTimestampOffset(NOW + 300, nodes[0] as Snode);
  vi.setSystemTime(NOW + jump);
  uptime += asleep;
  expect(getNowWithNetworkOffset() - NOW).toBe(300 + asleep);
});
