/** One place in the darkroom, where contents take turns: none adds to the memory that another one needs. */
import { DURATION } from '../../../core/constants';
import { oneAfterAnother, timeout } from '../../../core/promises';
import type { JobMessage, JobReply } from '../../../core/worker/serve-jobs';
import { type Asked, type JobName, type Report, reportChecks } from './channel';
import { type DarkroomFrame, openFrame } from './open-frame';

/** The frame died of the content, kept silent for too long, or was taken over. */
export class LostFrameError extends Error {
  override readonly name = 'LostFrameError';
}

/** Surrounds the work on a content, once its turn has come. */
export type Guard = <Result>(work: () => Promise<Result>) => Promise<Result>;

/** The frame's process takes 60 MB. */
const IDLE_MS = DURATION.MINUTES;
/** Of what the frame says of a failure. */
const MAX_REASON_LENGTH = 200;

export function createWorkplace(patienceMs: number) {
  const inTurn = oneAfterAnother();
  let frame: DarkroomFrame | undefined;
  let leaving: ReturnType<typeof setTimeout> | undefined;

  function leave(): void {
    frame?.remove();
    frame = undefined;
  }

  async function ask<Name extends JobName>(
    { port }: DarkroomFrame,
    name: Name,
    content: Blob,
    asked: Asked<Name>,
  ): Promise<Report<Name>> {
    const reply = new Promise<JobReply>(resolve => {
      port.onmessage = ({ data }) => resolve(data);
    });
    port.postMessage([0, name, content, asked] satisfies JobMessage);
    let reason: unknown;
    try {
      const [, failure, report] = await timeout(reply, patienceMs);
      if (failure === undefined) {
        return reportChecks[name](report as Report<Name>, asked);
      }
      reason = failure;
    } catch (cause) {
      leave();
      throw new LostFrameError('A content took the darkroom with it', { cause });
    }
    throw new Error(String(reason).slice(0, MAX_REASON_LENGTH));
  }

  return <Name extends JobName>(
    guard: Guard,
    name: Name,
    content: Blob,
    asked: Asked<Name>,
  ): Promise<Report<Name>> =>
    inTurn(async () => {
      clearTimeout(leaving);
      try {
        return await guard(async () => {
          frame ??= await openFrame();
          return ask(frame, name, content, asked);
        });
      } finally {
        leaving = setTimeout(leave, IDLE_MS);
      }
    });
}
