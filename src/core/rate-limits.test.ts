import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { debounce, throttle } from './rate-limits';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** Calls the operation with each of the times, and gives when it ran and for which call. */
function watchRuns(
  limit: (run: (call: number) => void) => (call: number) => void,
  calls: readonly number[],
): [number, number][] {
  const start = Date.now();
  const runs: [number, number][] = [];
  const limited = limit(call => runs.push([Date.now() - start, call]));
  for (const call of calls) {
    vi.advanceTimersByTime(start + call - Date.now());
    limited(call);
  }
  vi.runAllTimers();
  return runs;
}

const both = { leading: true, maxWaitMs: 1000 };

test.each([
  ['a single call runs once', [0], [[0, 0]]],
  [
    'a burst runs at once and at its end',
    [0, 50, 100],
    [
      [0, 0],
      [600, 100],
    ],
  ],
  [
    'after a quiet spell the next call runs at once',
    [0, 500],
    [
      [0, 0],
      [500, 500],
    ],
  ],
  [
    'calls that keep coming run each second',
    [0, 300, 600, 900, 1200, 1500, 1800, 2100],
    [
      [0, 0],
      [1000, 900],
      [2000, 1800],
      [2600, 2100],
    ],
  ],
])('a debounce with both edges: %s', (_name, calls, runs) => {
  expect(watchRuns(run => debounce(run, 500, both), calls)).toEqual(runs);
});

test('a debounce without a leading run waits for the end of the burst, but not for ever', () => {
  const limit = (run: (call: number) => void) => debounce(run, 500, { maxWaitMs: 1000 });
  expect(watchRuns(limit, [0, 100])).toEqual([[600, 100]]);
  expect(watchRuns(limit, [0, 400, 800, 1200])).toEqual([
    [1000, 800],
    [1700, 1200],
  ]);
});

test('a debounce waits no longer because the clock is put back', () => {
  const run = vi.fn();
  const limited = debounce(run, 500, { maxWaitMs: 1000 });
  limited();
  vi.setSystemTime(Date.now() - 3_600_000);
  for (let calls = 0; calls < 3; calls += 1) {
    vi.advanceTimersByTime(400);
    limited();
  }
  expect(run).toHaveBeenCalledOnce();
});

test('a throttle runs once a period at most', () => {
  expect(watchRuns(run => throttle(run, 1000), [0, 1, 2, 1001, 1002, 5000])).toEqual([
    [0, 0],
    [1000, 2],
    [2000, 1002],
    [5000, 5000],
  ]);
});
