/** Order and mutual exclusion on a page's one event loop: single-flight runs, time-outs and periodic checks. */
import { DURATION } from './constants';
import { TaskTimedOutError } from './errors';
import { log } from './log';

/** What runs under each name. One table for the page, so each name belongs to one operation. */
const runningByName = new Map<string, Promise<unknown>>();
const latestByName = new Map<string, AbortController>();

/** Runs the process, or gives the outcome of the one that already runs under the name. */
export function allowOnlyOneAtATime<T>(name: string, process: () => T | Promise<T>): Promise<T> {
  const running = runningByName.get(name);
  if (running) {
    return running as Promise<T>;
  }
  const run = start(process)
    .catch(error => {
      log.error(`allowOnlyOneAtATime - error ${describe(error)}`);
      throw error;
    })
    .finally(() => runningByName.delete(name));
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

/** The work itself goes on after the time-out. */
export function timeout<T>(pending: Promise<T>, timeoutMs: number): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new TaskTimedOutError()), timeoutMs);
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

/** Asks some twenty times within the time, and fails then. */
export async function waitUntil(
  check: () => boolean | Promise<boolean>,
  timeoutMs: number,
): Promise<void> {
  // The user may put the clock back.
  const deadline = performance.now() + timeoutMs;
  while (!(await check())) {
    if (performance.now() >= deadline) {
      throw new Error('Periodic check timeout');
    }
    await sleepFor(timeoutMs / 20);
  }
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

export async function sleepFor(ms: number): Promise<void> {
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
    new Promise((resolve, reject) => {
      const timer = setTimeout(
        () => {
          const message = `${id} task did not complete in time. Calling stack: ${created.stack}`;
          log.error(message);
          reject(new Error(message));
        },
        timeoutMs || 3 * DURATION.MINUTES,
      );
      start(task)
        .then(resolve, reject)
        .finally(() => clearTimeout(timer));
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
