/** Order and mutual exclusion on a page's one event loop: single-flight runs, time-outs and periodic checks. */
import { DURATION } from './constants';
import { TaskTimedOutError } from './errors';
import { log } from './log';

const DEFAULT_TIMEOUT_MS = 2 * DURATION.SECONDS;

/** What runs under each name. One table for the page, so each name belongs to one operation. */
const runningByName = new Map<string, Promise<unknown>>();
const latestByName = new Map<string, AbortController>();

/**
 * Runs the process, or gives the outcome of the one that already runs under the name. A process that outlives the
 * time-out goes on, but the name is free and nobody learns of its outcome.
 */
export function allowOnlyOneAtATime<T>(
  name: string,
  process: () => T | Promise<T>,
  timeoutMs?: number,
): Promise<T> {
  const running = runningByName.get(name);
  if (running) {
    return running as Promise<T>;
  }
  const outcome = start(process).catch(error => {
    log.error(`allowOnlyOneAtATime - error ${describe(error)}`);
    throw error;
  });
  const inTime = timeoutMs
    ? failAfter(timeoutMs, outcome, () => {
        log.warn(`allowOnlyOneAtATime - TIMEDOUT after ${timeoutMs}ms`);
        return new TaskTimedOutError();
      })
    : outcome;
  const run = inTime.finally(() => runningByName.delete(name));
  runningByName.set(name, run);
  return run;
}

export function hasAlreadyOneAtaTimeMatching(name: string): boolean {
  return runningByName.has(name);
}

/** Tells the earlier run under the name to give up. A run that did so gives nothing. */
export async function allowOnlyLatestProcess<T>(
  name: string,
  process: (signal: AbortSignal) => T | Promise<T>,
): Promise<T | undefined> {
  latestByName.get(name)?.abort();
  const controller = new AbortController();
  latestByName.set(name, controller);
  try {
    return await process(controller.signal);
  } catch (error) {
    if (!(error instanceof Error) || error.name !== 'AbortError') {
      throw error;
    }
    log.debug(`Process "${name}" aborted`);
    return undefined;
  } finally {
    if (latestByName.get(name) === controller) {
      latestByName.delete(name);
    }
  }
}

/** Completes with what the task hands to `done`. A task that ends without that runs into the time-out. */
export function waitForTask<T>(
  task: (done: (value: T) => void) => unknown,
  timeoutMs?: number,
): Promise<T> {
  const { promise, resolve, reject } = deferred<T>();
  start(() => task(resolve)).catch(reject);
  return timeout(promise, timeoutMs);
}

/** The work itself goes on after the time-out. */
export function timeout<T>(pending: Promise<T>, timeoutMs = DEFAULT_TIMEOUT_MS): Promise<T> {
  return failAfter(timeoutMs, pending, () => new TaskTimedOutError());
}

function failAfter<T>(
  timeoutMs: number,
  pending: Promise<T>,
  createError: () => Error,
): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(createError()), timeoutMs);
    pending.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** As `timeout`, but the work is aborted when nobody waits for it any more. */
export async function doWithin<T>(
  timeoutMs: number,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const controller = new AbortController();
  try {
    return await timeout(work(controller.signal), timeoutMs);
  } finally {
    controller.abort();
  }
}

/** Runs the task at once, then again after each interval, until it has called `finish`. */
export async function poll(
  task: (finish: () => void) => unknown,
  { timeoutMs = DEFAULT_TIMEOUT_MS, interval = 100 } = {},
): Promise<void> {
  // The user may put the clock back.
  const deadline = performance.now() + timeoutMs;
  let isFinished = false;
  const finish = () => {
    isFinished = true;
  };
  await task(finish);
  while (!isFinished) {
    if (performance.now() >= deadline) {
      throw new Error('Periodic check timeout');
    }
    await sleepFor(interval);
    await task(finish);
  }
}

/** Asks some twenty times within the time, and fails then. */
export function waitUntil(
  check: () => boolean | Promise<boolean>,
  timeoutMs = DEFAULT_TIMEOUT_MS,
): Promise<void> {
  return poll(
    async finish => {
      if (await check()) {
        finish();
      }
    },
    { timeoutMs, interval: timeoutMs / 20 },
  );
}

/** Gives what runs tasks in the order in which they come, one at a time. One that fails stops no other. */
export function oneAfterAnother(): <T>(task: () => T | Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return task => {
    const outcome = last.then(() => task());
    last = outcome.catch(() => {});
    return outcome;
  };
}

/** Gives what runs so many tasks beside each other at most. The others wait, and begin in the order in which they came. */
export function fewAtATime(most: number): <T>(task: () => Promise<T>) => Promise<T> {
  let free = most;
  const waiting: (() => void)[] = [];
  return async task => {
    if (free > 0) {
      free -= 1;
    } else {
      await new Promise<void>(goOn => waiting.push(goOn));
    }
    try {
      return await task();
    } finally {
      const goOn = waiting.shift();
      if (goOn) {
        goOn();
      } else {
        free += 1;
      }
    }
  };
}

export async function sleepFor(ms: number, showLog = false): Promise<void> {
  if (showLog) {
    console.info(`sleeping for ${ms}ms...`);
  }
  await new Promise(resolve => setTimeout(resolve, ms));
}

/** More than this would hold up the next frame. */
const LONGEST_TURN_MS = 10;

/** Gives what long work awaits at each of its steps: it lets the window answer in between, as often as it has to. */
export function createPauses(): () => Promise<void> {
  let turnStart = performance.now();
  return async () => {
    if (performance.now() - turnStart > LONGEST_TURN_MS) {
      await sleepFor(0);
      turnStart = performance.now();
    }
  };
}

/** The first truthy value that one of the promises gives, or false. An earlier failure decides instead. */
export function firstTrue<T>(
  pending: readonly Promise<T | false | null | undefined>[],
): Promise<T | false> {
  return new Promise((resolve, reject) => {
    const watched = pending.map(promise =>
      promise.then(value => {
        if (value) {
          resolve(value);
        }
      }, reject),
    );
    Promise.all(watched).then(() => resolve(false));
  });
}

/** Gives a function that runs the task once for each call and fails when it takes too long. */
export function createTaskWithTimeout<T>(
  task: () => T | Promise<T>,
  id: string,
  timeoutMs?: number,
): () => Promise<T> {
  const created = new Error('created here');
  return () =>
    failAfter(timeoutMs || 3 * DURATION.MINUTES, start(task), () => {
      const message = `${id} task did not complete in time. Calling stack: ${created.stack}`;
      log.error(message);
      return new Error(message);
    });
}

/** Runs the task within the call; what it throws at once fails the promise. */
async function start<T>(task: () => T | Promise<T>): Promise<T> {
  return task();
}

export function deferred<T>() {
  let resolve!: (value: T) => void;
  let reject!: (reason: unknown) => void;
  const promise = new Promise<T>((onValue, onError) => {
    resolve = onValue;
    reject = onError;
  });
  return { promise, resolve, reject };
}

function describe(error: unknown): string {
  if (typeof error === 'string') {
    return error;
  }
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  return `${code} ${message}`;
}
