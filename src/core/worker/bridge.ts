/** The page's side of the utility worker: numbers jobs, matches replies to them and fails those that take too long. */
import { createHook } from '../hook';
import { log } from '../log';
import type { Jobs } from './jobs';
import type { JobMessage, JobReply } from './serve-jobs';
import { buffersOf, detachable } from './transfer';

const WORKER_TIMEOUT = 60_000;
const UTILS_WORKER_TIMEOUT = 180_000;

export class TimedOutError extends Error {
  override readonly name = 'TimedOutError';
}

/** What the bridge needs of a worker. A page's `Worker` has it. */
export interface UtilsWorker extends Pick<Worker, 'addEventListener' | 'terminate'> {
  postMessage(message: unknown, transfer: Transferable[]): void;
}

/** Starts the program `worker.ts` in a thread of its own. */
export const startUtilsWorker = createHook<() => UtilsWorker>('utility worker');

interface PendingJob {
  readonly fnName: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

export class WorkerInterface {
  private _utilWorker: UtilsWorker | undefined;
  private _jobCounter = 0;
  private readonly _jobs = new Map<number, PendingJob>();

  constructor(
    private readonly startWorker: () => UtilsWorker,
    private readonly timeout = WORKER_TIMEOUT,
  ) {
    this._utilWorker = this.start();
  }

  callWorker(fnName: string, ...args: unknown[]): Promise<unknown> {
    this._utilWorker ??= this.start();
    const worker = this._utilWorker;
    this._jobCounter += 1;
    const jobId = this._jobCounter;
    const start = Date.now();
    return new Promise((resolve, reject) => {
      const message: JobMessage = [jobId, fnName, ...detachable(args)];
      worker.postMessage(message, buffersOf(message));
      // The entry outlives the time-out, so that a late reply finds it.
      const timer = setTimeout(() => {
        reject(new TimedOutError(`Worker job ${jobId} (${fnName}) timed out`));
      }, this.timeout);
      const remove = () => {
        clearTimeout(timer);
        this._jobs.delete(jobId);
      };
      this._jobs.set(jobId, {
        fnName,
        resolve: result => {
          remove();
          resolve(result);
        },
        reject: error => {
          remove();
          log.info(`Worker job ${jobId} (${fnName}) failed in ${Date.now() - start}ms`);
          reject(error);
        },
      });
    });
  }

  end(): void {
    this._utilWorker?.terminate();
    this._utilWorker = undefined;
  }

  private start(): UtilsWorker {
    const worker = this.startWorker();
    worker.addEventListener('message', event => this.handleReply(event.data));
    worker.addEventListener('error', event => {
      // One failure can raise several events, and the later ones find the next worker at work.
      if (worker === this._utilWorker) {
        this.handleFailure(event.message || 'it did not start');
      }
    });
    return worker;
  }

  private handleReply([jobId, errorText, result]: JobReply): void {
    const job = this._jobs.get(jobId);
    if (!job) {
      throw new Error(
        `Received worker reply to job ${jobId}, but did not have it in our registry!`,
      );
    }
    if (errorText) {
      job.reject(
        new Error(`Error received from worker job ${jobId} (${job.fnName}): ${errorText}`),
      );
    } else {
      job.resolve(result);
    }
  }

  /** A worker that failed once may never answer again. The next job starts another. */
  private handleFailure(reason: string): void {
    log.error(`The utility worker failed: ${reason}`);
    this.end();
    for (const [jobId, job] of this._jobs) {
      job.reject(new Error(`Worker job ${jobId} (${job.fnName}) ended with its worker: ${reason}`));
    }
  }
}

type ResultOf<Name extends keyof Jobs> = Awaited<ReturnType<Jobs[Name]>>;

const startInterface = () => new WorkerInterface(startUtilsWorker.get(), UTILS_WORKER_TIMEOUT);

let utilsWorker: WorkerInterface | undefined;

export async function callUtilsWorker<Name extends keyof Jobs>(
  fnName: Name,
  ...args: Parameters<Jobs[Name]>
): Promise<ResultOf<Name>> {
  utilsWorker ??= startInterface();
  return (await utilsWorker.callWorker(fnName, ...args)) as ResultOf<Name>;
}

/** For a job that takes much memory: a worker gives none of it back before it ends. */
export async function callWorkerOnce<Name extends keyof Jobs>(
  fnName: Name,
  ...args: Parameters<Jobs[Name]>
): Promise<ResultOf<Name>> {
  const worker = startInterface();
  try {
    return (await worker.callWorker(fnName, ...args)) as ResultOf<Name>;
  } finally {
    worker.end();
  }
}
