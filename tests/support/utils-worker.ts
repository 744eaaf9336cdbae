/** The utility worker outside a page. */
import { Worker } from 'node:worker_threads';
import { build } from 'esbuild';
import type { UtilsWorker } from '../../src/core/worker/bridge';
import { jobs } from '../../src/core/worker/jobs';
import { type JobMessage, runJob } from '../../src/core/worker/serve-jobs';

/** Does the jobs on the caller's own thread, which starts at once and suits most tests. */
export class InProcessWorker extends EventTarget implements UtilsWorker {
  async postMessage(message: JobMessage): Promise<void> {
    const data = await runJob(jobs, message);
    this.dispatchEvent(new MessageEvent('message', { data }));
  }

  terminate(): void {}
}

/** What a page's worker finds around it, made of what a Node thread has. */
const WORKER_SCOPE = `
  const { parentPort } = require('node:worker_threads');
  globalThis.self = globalThis;
  self.addEventListener = (type, listener) => parentPort.on(type, data => listener({ data }));
  self.postMessage = (message, { transfer }) => parentPort.postMessage(message, transfer);
  Uint8Array.fromBase64 = text => new Uint8Array(Buffer.from(text, 'base64'));
  Uint8Array.prototype.toBase64 = function () {
    return Buffer.from(this.buffer, this.byteOffset, this.byteLength).toString('base64');
  };
`;

/** Bundles a page's worker program, the real one unless told otherwise. Each call of the result runs it in a new thread. */
export async function bundleUtilsWorker(
  program = 'src/core/worker/worker.ts',
): Promise<() => UtilsWorker> {
  const { outputFiles } = await build({
    entryPoints: [program],
    bundle: true,
    write: false,
    platform: 'browser',
    banner: { js: WORKER_SCOPE },
  });
  const code = outputFiles[0]?.text ?? '';
  return () => new ThreadWorker(code);
}

class ThreadWorker extends EventTarget implements UtilsWorker {
  private readonly thread: Worker;

  constructor(code: string) {
    super();
    this.thread = new Worker(code, { eval: true });
    // The thread alone must not keep the program from ending.
    this.thread.unref();
    this.thread.on('message', data => this.dispatchEvent(new MessageEvent('message', { data })));
    this.thread.on('error', ({ message }) =>
      this.dispatchEvent(Object.assign(new Event('error'), { message })),
    );
  }

  postMessage(message: unknown, transfer: ArrayBuffer[]): void {
    this.thread.postMessage(message, transfer);
  }

  terminate(): void {
    this.thread.terminate();
  }
}
