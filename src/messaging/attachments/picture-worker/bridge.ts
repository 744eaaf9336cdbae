/** The page's side of the picture worker. */
import { createHook } from '../../../core/hook';
import { type UtilsWorker, WorkerInterface } from '../../../core/worker/bridge';
import type { PictureJobs } from './jobs';

/** Starts the program `worker.ts` in a thread of its own. */
export const startPictureWorker = createHook<() => UtilsWorker>('picture worker');

let worker: WorkerInterface | undefined;

export async function callPictureWorker<Name extends keyof PictureJobs>(
  name: Name,
  ...args: Parameters<PictureJobs[Name]>
): Promise<Awaited<ReturnType<PictureJobs[Name]>>> {
  worker ??= new WorkerInterface(startPictureWorker.get());
  const result = await worker.callWorker(name, ...args);
  return result as Awaited<ReturnType<PictureJobs[Name]>>;
}
