import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { bundleUtilsWorker } from '../../../tests/support/utils-worker';
import { type LogLevel, setLogOutput } from '../log';
import {
  callUtilsWorker,
  callWorkerOnce,
  startUtilsWorker,
  TimedOutError,
  WorkerInterface,
} from './bridge';
import { spare } from './transfer';

/** Answers when the test says so. */
class SilentWorker extends EventTarget {
  readonly posted: unknown[][] = [];
  isTerminated = false;

  /**
   * Cloning with the transfer list detaches those buffers, as a real worker's `postMessage` does.
   * So a test notices when a caller's own bytes were given away.
   */
  postMessage(message: unknown, transfer: ArrayBuffer[]): void {
    this.posted.push(structuredClone(message, { transfer }) as unknown[]);
  }

  terminate(): void {
    this.isTerminated = true;
  }

  reply(...data: unknown[]): void {
    this.dispatchEvent(new MessageEvent('message', { data }));
  }

  fail(message: string): void {
    this.dispatchEvent(Object.assign(new Event('error'), { message }));
  }
}

describe('WorkerInterface', () => {
  let workers: SilentWorker[];
  let lines: [LogLevel, unknown][];
  let bridge: WorkerInterface;

  beforeEach(() => {
    vi.useFakeTimers();
    lines = [];
    setLogOutput((level, args) => lines.push([level, args.join(' ')]));
    workers = [];
    const start = () => {
      const worker = new SilentWorker();
      workers.push(worker);
      return worker;
    };
    // The constructor starts a worker at once, so `workers[0]` is there before the first call.
    // Jobs time out after 1000 ms of fake time.
    bridge = new WorkerInterface(start, 1000);
  });
  afterEach(() => vi.useRealTimers());

  test('matches replies to jobs by number, in whatever order they come', async () => {
    const first = bridge.callWorker('a', 'x');
    const second = bridge.callWorker('b');
    expect(workers[0]?.posted).toEqual([
      [1, 'a', 'x'],
      [2, 'b'],
    ]);
    workers[0]?.reply(2, '', 'two');
    workers[0]?.reply(1, undefined, 'one');
    expect(await Promise.all([first, second])).toEqual(['one', 'two']);
  });

  test('an error text fails its job only', async () => {
    const failing = bridge.callWorker('a');
    const other = bridge.callWorker('b');
    workers[0]?.reply(1, 'no luck');
    await expect(failing).rejects.toThrow('Error received from worker job 1 (a): no luck');
    expect(lines).toEqual([['info', 'Worker job 1 (a) failed in 0ms']]);
    workers[0]?.reply(2, '', 'fine');
    expect(await other).toBe('fine');
  });

  test('a job without a reply times out, and its late reply does no harm', async () => {
    const job = bridge.callWorker('slow');
    // The expectation is attached before the clock moves, or the rejection would come while nobody
    // handles it.
    const outcome = expect(job).rejects.toThrow(new TimedOutError('Worker job 1 (slow) timed out'));
    await vi.advanceTimersByTimeAsync(1000);
    await outcome;
    // The time-out leaves the job's entry in place. The late reply removes it, and resolving a
    // promise that has already been rejected changes nothing; without the entry, the reply would
    // raise an error.
    workers[0]?.reply(1, '', 'late');
  });

  test('callers keep their bytes', () => {
    const bytes = Uint8Array.of(1, 2, 3);
    bridge.callWorker('a', bytes, { bytes });
    expect(workers[0]?.posted).toEqual([[1, 'a', bytes, { bytes }]]);
    expect(bytes).toHaveLength(3);
  });

  test('a failed worker fails its jobs at once, and the next job starts another', async () => {
    const lost = [bridge.callWorker('a'), bridge.callWorker('b')];
    workers[0]?.fail('out of memory');
    for (const job of lost) {
      await expect(job).rejects.toThrow('out of memory');
    }
    expect(workers[0]?.isTerminated).toBe(true);
    expect(workers).toHaveLength(1);
    const next = bridge.callWorker('c');
    // The first worker fails a second time when another has taken its place. The bridge must
    // ignore that, or it would end the new worker and fail job c. That job has number 3, since the
    // count goes on across workers.
    workers[0]?.fail('out of memory');
    workers[1]?.reply(3, '', 'alive');
    expect(await next).toBe('alive');
  });
});

test.each(['', 'no luck'])('a worker for one job ends with it (%j)', async errorText => {
  const worker = new SilentWorker();
  startUtilsWorker.fill(() => worker);
  // Runs up to the posting of the job before it returns, so the reply below finds it. The number
  // is 1 because each such call has a bridge of its own. The catch lets the case with an error
  // text reach the last check.
  const job = callWorkerOnce('deriveOlderNameKey', 'bob.zqv').catch(() => undefined);
  expect(worker.isTerminated).toBe(false);
  worker.reply(1, errorText);
  await job;
  expect(worker.isTerminated).toBe(true);
});

describe('callUtilsWorker, in a thread', () => {
  const key = new Uint8Array(32).fill(7);

  // Must come before the first `callUtilsWorker`, which starts the shared worker and keeps it for
  // later calls. `callWorkerOnce` above leaves that one unset.
  beforeAll(async () => startUtilsWorker.fill(await bundleUtilsWorker()));

  test('answers every kind of call, and tells of a message that does not authenticate', async () => {
    const plaintext = Uint8Array.of(1, 2, 3);
    const file = await callUtilsWorker('encryptAttachmentBufferNode', key, plaintext);
    expect(plaintext).toEqual(Uint8Array.of(1, 2, 3));
    // The text's 3 bytes, the stream's header of 24, and the 17 that secret stream adds to a
    // message: 44 in all.
    expect(file?.encryptedBufferWithHeader).toHaveLength(3 + 24 + 17);
    const opened = await callUtilsWorker(
      'decryptAttachmentBufferNode',
      key,
      file?.encryptedBufferWithHeader ?? key,
    );
    expect(opened).toEqual(plaintext);
    // The 40 bytes read as a nonce of 12, a text of 12 and a tag of 16 that does not fit. The
    // job's number is left open, since the tests here share one worker.
    await expect(callUtilsWorker('DecryptAESGCM', key, new Uint8Array(40))).rejects.toThrow(
      /^Error received from worker job \d+ \(DecryptAESGCM\): /,
    );
  });

  test('a spared argument moves instead of being copied', async () => {
    const bytes = Uint8Array.of(1, 2, 3);
    expect(await callUtilsWorker('arrayBufferToStringBase64', spare(bytes))).toBe('AQID');
    // A moved buffer is detached on this side, which leaves its view with length 0.
    expect(bytes).toHaveLength(0);
  });
});
