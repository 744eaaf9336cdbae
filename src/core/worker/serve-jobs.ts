/** A worker's end of its bridge: runs the jobs of a table as messages ask for them, and posts what comes of them. */
import { buffersOfResult } from './transfer';

export type JobMessage = readonly [id: number, name: string, ...args: unknown[]];
/** The error text is absent when the job succeeded. */
export type JobReply = readonly [id: number, errorText: string | undefined, result: unknown];

/** Any function may be a job. */
type JobTable = Readonly<Record<string, (...args: never[]) => unknown>>;

export async function runJob(jobs: JobTable, [id, name, ...args]: JobMessage): Promise<JobReply> {
  const job = Object.hasOwn(jobs, name) && jobs[name];
  if (!job) {
    return [id, 'There is no such job', undefined];
  }
  try {
    return [id, undefined, await job(...(args as never[]))];
  } catch (error) {
    // Chromium's WebCrypto fails with an empty message, which would read as success.
    const text = error instanceof Error ? error.message || error.name : String(error);
    return [id, text, undefined];
  }
}

export function serveJobs(jobs: JobTable): void {
  self.addEventListener('message', async (event: MessageEvent<JobMessage>) => {
    const reply = await runJob(jobs, event.data);
    self.postMessage(reply, { transfer: buffersOfResult(reply[2]) });
  });
}
