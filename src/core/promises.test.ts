import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { setLogOutput } from './log';
import {
  allowOnlyLatestProcess,
  allowOnlyOneAtATime,
  createTaskWithTimeout,
  firstTrue,
  hasAlreadyOneAtaTimeMatching,
  oneAfterAnother,
  poll,
  sleepFor,
  timeout,
  waitForTask,
  waitUntil,
} from './promises';

const logged = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  logged.mockReset();
  setLogOutput((_level, args) => logged(args.join(' ')));
});
afterEach(() => vi.useRealTimers());

/** What the promise came to after all timers, as text. */
async function outcomeOf(pending: Promise<unknown>): Promise<string> {
  const outcome = pending.then(
    value => `gives ${value}`,
    error => `fails: ${error.message}`,
  );
  await vi.runAllTimersAsync();
  return outcome;
}

const giveAfter = <T>(ms: number, value: T) => sleepFor(ms).then(() => value);
const failAfter = (ms: number, message: string) =>
  sleepFor(ms).then(() => {
    throw new Error(message);
  });

describe('one at a time', () => {
  test('callers of one name share a run, and the next call starts another', async () => {
    const process = vi.fn(() => giveAfter(10, 'x'));
    const both = Promise.all([
      allowOnlyOneAtATime('a', process),
      allowOnlyOneAtATime('a', process),
    ]);
    expect(hasAlreadyOneAtaTimeMatching('a')).toBe(true);
    expect(hasAlreadyOneAtaTimeMatching('b')).toBe(false);
    expect(await outcomeOf(both)).toBe('gives x,x');
    expect(process).toHaveBeenCalledTimes(1);
    expect(await outcomeOf(allowOnlyOneAtATime('a', process))).toBe('gives x');
    expect(process).toHaveBeenCalledTimes(2);
  });

  test('a failure frees the name, also one within the call', async () => {
    const fail = () => {
      throw new Error('no');
    };
    expect(await outcomeOf(allowOnlyOneAtATime('a', fail))).toBe('fails: no');
    expect(hasAlreadyOneAtaTimeMatching('a')).toBe(false);
  });

  test('a run that ends after its time-out leaves the newer run its name', async () => {
    const late = allowOnlyOneAtATime('a', () => giveAfter(20, 'late'), 5).catch(() => 'timed out');
    await vi.advanceTimersByTimeAsync(10);
    expect(await late).toBe('timed out');
    expect(logged).toHaveBeenCalledWith('allowOnlyOneAtATime - TIMEDOUT after 5ms');
    const newer = allowOnlyOneAtATime('a', () => giveAfter(50, 'newer'), 60);
    await vi.advanceTimersByTimeAsync(20);
    expect(hasAlreadyOneAtaTimeMatching('a')).toBe(true);
    expect(await outcomeOf(newer)).toBe('gives newer');
  });
});

test('the latest process tells the one before it to give up', async () => {
  const process = (signal: AbortSignal) =>
    giveAfter(10, 'x').then(value => {
      signal.throwIfAborted();
      return value;
    });
  const first = allowOnlyLatestProcess('a', process);
  const second = allowOnlyLatestProcess('a', process);
  expect(await outcomeOf(Promise.all([first, second]))).toBe('gives ,x');
  expect(logged).toHaveBeenCalledWith('Process "a" aborted');
  expect(await outcomeOf(allowOnlyLatestProcess('a', () => failAfter(1, 'no')))).toBe('fails: no');
});

test('tasks take their turns, also after one that failed', async () => {
  const inTurn = oneAfterAnother();
  const log: string[] = [];
  const run = (name: string, ms: number) =>
    inTurn(async () => {
      log.push(`${name} begins`);
      await sleepFor(ms);
      log.push(`${name} ends`);
      return name;
    });
  const outcomes = [
    run('a', 20),
    inTurn(() => failAfter(10, 'no')),
    run('b', 5),
    inTurn(() => log.length),
  ].map(outcomeOf);
  expect(await Promise.all(outcomes)).toEqual(['gives a', 'fails: no', 'gives b', 'gives 4']);
  expect(log).toEqual(['a begins', 'a ends', 'b begins', 'b ends']);
});

test.each([
  ['done in time', () => waitForTask(done => done('x')), 'gives x'],
  ['never done', () => waitForTask(() => 'x', 5), 'fails: Task timed out'],
  ['failing task', () => waitForTask(() => failAfter(1, 'no')), 'fails: no'],
  ['in time', () => timeout(giveAfter(5, 'x'), 6), 'gives x'],
  ['too late', () => timeout(giveAfter(5, 'x'), 4), 'fails: Task timed out'],
  ['true check', () => waitUntil(() => true, 5), 'gives undefined'],
  ['false check', () => waitUntil(() => false, 20), 'fails: Periodic check timeout'],
  [
    'false check while the clock is set back',
    () => waitUntil(() => !vi.setSystemTime(0), 20),
    'fails: Periodic check timeout',
  ],
  ['no results', () => firstTrue([]), 'gives false'],
  ['late value', () => firstTrue([giveAfter(1, undefined), giveAfter(9, 'node')]), 'gives node'],
  [
    'early failure',
    () => firstTrue([Promise.reject(new Error('no')), Promise.resolve('node')]),
    'fails: no',
  ],
  ['late failure', () => firstTrue([failAfter(9, 'no'), giveAfter(1, 'node')]), 'gives node'],
])('%s', async (_name, start, outcome) => {
  expect(await outcomeOf(start())).toBe(outcome);
});

test('a poll runs until its task finishes, and then completes at once', async () => {
  const task = vi.fn((finish: () => void) => {
    if (task.mock.calls.length === 4) {
      finish();
    }
  });
  expect(await outcomeOf(poll(task, { timeoutMs: 10, interval: 3 }))).toBe('gives undefined');
  expect(task).toHaveBeenCalledTimes(4);
});

test('a task with a time-out fails with its id, and passes on its own failure', async () => {
  const slow = createTaskWithTimeout(() => giveAfter(181_000, 'x'), 'queue 1');
  expect(await outcomeOf(slow())).toMatch(/^fails: queue 1 task did not complete in time\./);
  expect(logged).toHaveBeenCalledTimes(1);
  const failing = createTaskWithTimeout(() => failAfter(1, 'no'), '', 10);
  expect(await outcomeOf(failing())).toBe('fails: no');
  expect(logged).toHaveBeenCalledTimes(1);
  expect(vi.getTimerCount()).toBe(0);
});
