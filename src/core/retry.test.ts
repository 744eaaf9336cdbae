import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AbortRetryError, retry } from './retry';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** Runs attempts that fail with these texts in turn; `undefined` succeeds. */
async function run(
  outcomes: (string | Error | undefined)[],
  options: Partial<Parameters<typeof retry>[1]> = {},
) {
  const startedAt = Date.now();
  const times: number[] = [];
  const observed: [string, number, number][] = [];
  const result = retry(
    async () => {
      const outcome = outcomes[times.length];
      times.push(Date.now() - startedAt);
      if (outcome !== undefined) {
        throw outcome instanceof Error ? outcome : new Error(outcome);
      }
      return 'done';
    },
    {
      retries: 3,
      minTimeoutMs: 100,
      onFailedAttempt: (error, attempt, left) => observed.push([error.message, attempt, left]),
      ...options,
    },
  ).catch((error: Error) => error);
  await vi.runAllTimersAsync();
  return { result: await result, times, observed };
}

test('waits twice as long before each further attempt', async () => {
  const { result, times, observed } = await run(['a', 'b', 'c', undefined]);
  expect(result).toBe('done');
  expect(times).toEqual([0, 100, 300, 700]);
  expect(observed).toEqual([
    ['a', 1, 3],
    ['b', 2, 2],
    ['c', 3, 1],
  ]);
});

test('waits no longer than the longest wait', async () => {
  const { times } = await run(['a', 'b', 'c', undefined], { factor: 3, maxTimeoutMs: 250 });
  expect(times).toEqual([0, 100, 350, 600]);
});

test.each([
  [['a', 'b', 'a', 'c'], 'a'],
  [['a', 'b', 'b', 'a'], 'a'],
  [['a', 'b', 'c', 'd'], 'd'],
])('after failures %j fails with %j', async (outcomes, message) => {
  expect((await run(outcomes)).result).toMatchObject({ message });
});

test('an abort ends it at once, as a plain error', async () => {
  const { result, times, observed } = await run(['a', new AbortRetryError('stop')]);
  expect(result).toMatchObject({ name: 'Error', message: 'stop' });
  expect(times).toHaveLength(2);
  expect(observed).toHaveLength(1);
});
