/**
 * The page's end of the database jobs. Each call of an operation is one job: a message to the main process, which runs
 * the jobs in the order they arrive, and one back.
 */
import { DURATION } from '../core/constants';
import { ShuttingDownError } from '../core/errors';
import { log } from '../core/log';
import * as pageConnection from '../shell/page/connection';
import { PAGE_OPERATION_NAMES, type PageOperationName, type PageOperations } from './operations';

const DATABASE_UPDATE_TIMEOUT = 2 * DURATION.MINUTES;

interface Job {
  readonly fnName: PageOperationName;
  readonly start: number;
  readonly resolve: (result: never) => void;
  readonly reject: (error: Error) => void;
  /** Gone once it has run out: the caller knows, but the main process may answer still. */
  timer: ReturnType<typeof setTimeout> | undefined;
}

type Channels = {
  readonly [Name in PageOperationName]: (
    ...args: Parameters<PageOperations[Name]>
  ) => Promise<ReturnType<PageOperations[Name]>>;
};

export const _jobs = new Map<number, Job>();
let lastJobId = 0;

let drain: Promise<void> | undefined;
let finishDrain = () => {};

/** Every operation that the page may ask for, as a function that sends its job. */
export const channels = Object.fromEntries(
  PAGE_OPERATION_NAMES.map(name => [name, (...args: unknown[]) => makeJob(name, args)]),
) as unknown as Channels;

/** The road to the database. Programs without a page have one of their own. */
type Connection = Pick<typeof pageConnection, 'onPush' | 'send'>;

let connection: Connection = pageConnection;

/** Must run before the first job. */
export function initData(road: Connection = pageConnection): void {
  connection = road;
  connection.onPush('sqlReply', receiveReply);
}

async function makeJob(fnName: PageOperationName, args: readonly unknown[]): Promise<never> {
  if (drain && fnName !== 'close') {
    throw new ShuttingDownError(
      `Rejecting SQL channel job (${fnName}); application is shutting down`,
    );
  }
  lastJobId += 1;
  const id = lastJobId;
  // What cannot be sent fails here, and leaves no job behind.
  connection.send('sqlJob', id, fnName, ...args);
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      job.timer = undefined;
      reject(new Error(`SQL channel job ${id} (${fnName}) timed out`));
      endDrainWhenIdle();
    }, DATABASE_UPDATE_TIMEOUT);
    const job: Job = { fnName, start: Date.now(), resolve, reject, timer };
    _jobs.set(id, job);
  });
}

function receiveReply(id: number, errorText: string | null, result: unknown): void {
  const job = _jobs.get(id);
  if (!job) {
    throw new Error(
      `Received SQL channel reply to job ${id}, but did not have it in our registry!`,
    );
  }
  const { fnName, start, resolve, reject, timer } = job;
  clearTimeout(timer);
  _jobs.delete(id);
  if (errorText) {
    log.warn(`SQL channel job ${id} (${fnName}) failed in ${Date.now() - start}ms`);
    reject(new Error(`Error received from SQL channel job ${id} (${fnName}): ${errorText}`));
  } else {
    resolve(result as never);
  }
  endDrainWhenIdle();
}

function endDrainWhenIdle(): void {
  if (drain && !isAnyoneWaiting()) {
    finishDrain();
  }
}

function isAnyoneWaiting(): boolean {
  return [..._jobs.values()].some(job => job.timer);
}

/**
 * Waits for the jobs under way; from now on the only new one can be `close`. Every job ends with its time-out, so the
 * shutdown never waits longer than that.
 */
export function _shutdown(): Promise<void> {
  drain ??= drainJobs();
  return drain;
}

async function drainJobs(): Promise<void> {
  log.info(`data.shutdown: starting process. ${_jobs.size} jobs outstanding`);
  if (isAnyoneWaiting()) {
    await new Promise<void>(resolve => {
      finishDrain = resolve;
    });
    log.info('data.shutdown: process complete');
  }
}

/** A request beside the jobs: it concerns files that only the main process deletes. */
export async function callChannel(
  name: 'eraseConfiguration' | 'eraseAttachments' | 'deleteOrphanedAttachments',
): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timedOut = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(
      () => reject(new Error(`callChannel call to ${name} timed out`)),
      DATABASE_UPDATE_TIMEOUT,
    );
  });
  await Promise.race([pageConnection.request(name), timedOut]).finally(() => clearTimeout(timer));
}
