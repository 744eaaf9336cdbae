/**
 * The one place in the darkroom, where contents take turns: none adds to the memory that another one needs. What takes long gives
 * way to those that come, and has its next turn when nobody else waits.
 */
import { DURATION } from '../../../core/constants';
import { TaskTimedOutError } from '../../../core/errors';
import { deferred, timeout } from '../../../core/promises';
import type { JobMessage, JobReply } from '../../../core/worker/serve-jobs';
import { type Asked, type JobName, type Report, reportChecks } from './channel';
import { type DarkroomFrame, openFrame } from './open-frame';

/** The frame died of the content, was busy with it for too long, or was taken over. */
export class LostFrameError extends Error {
  override readonly name = 'LostFrameError';
}

class GaveWayError extends LostFrameError {}

/** Enough for nearly all. */
const SHORT_TURN_MS = 4 * DURATION.SECONDS;
const LONGEST_TURN_MS = 30 * DURATION.SECONDS;
const MAX_TURNS = 4;
/** The frame's process takes 60 MB. */
const IDLE_MS = DURATION.MINUTES;
/** Of what the frame says of a failure. */
const MAX_REASON_LENGTH = 200;

interface Task {
  readonly work: () => Promise<void>;
  readonly fail: (error: unknown) => void;
  turns: number;
}

const newcomers: Task[] = [];
/** Those that gave way. */
const patient: Task[] = [];
let whenSomebodyComes = deferred<void>();
let isWorking = false;
let frame: DarkroomFrame | undefined;
let leaving: ReturnType<typeof setTimeout> | undefined;

/** `guard` surrounds each turn. */
export function work<Name extends JobName>(
  guard: <Result>(turn: () => Promise<Result>) => Promise<Result>,
  name: Name,
  content: Blob,
  asked: Asked<Name>,
): Promise<Report<Name>> {
  return new Promise((resolve, reject) => {
    newcomers.push({
      work: async () => resolve(await guard(() => ask(name, content, asked))),
      fail: reject,
      turns: 0,
    });
    whenSomebodyComes.resolve();
    whenSomebodyComes = deferred();
    if (!isWorking) {
      workOn();
    }
  });
}

async function workOn(): Promise<void> {
  isWorking = true;
  clearTimeout(leaving);
  for (let task = takeNext(); task; task = takeNext()) {
    task.turns += 1;
    try {
      await task.work();
    } catch (error) {
      if (error instanceof GaveWayError && task.turns < MAX_TURNS) {
        patient.push(task);
      } else {
        task.fail(error);
      }
    }
  }
  isWorking = false;
  leaving = setTimeout(leave, IDLE_MS);
}

const takeNext = () => newcomers.shift() ?? patient.shift();

function leave(): void {
  frame?.remove();
  frame = undefined;
}

async function ask<Name extends JobName>(
  name: Name,
  content: Blob,
  asked: Asked<Name>,
): Promise<Report<Name>> {
  frame ??= await openFrame();
  const { port } = frame;
  const reply = new Promise<JobReply>(resolve => {
    port.onmessage = ({ data }) => resolve(data);
  });
  port.postMessage([0, name, content, asked] satisfies JobMessage);
  let reason: unknown;
  try {
    const [, failure, report] = await awaitPatiently(reply);
    if (failure === undefined) {
      return reportChecks[name](report as Report<Name>, asked);
    }
    reason = failure;
  } catch (cause) {
    leave();
    throw cause instanceof LostFrameError
      ? cause
      : new LostFrameError('A content took the darkroom with it', { cause });
  }
  throw new Error(String(reason).slice(0, MAX_REASON_LENGTH));
}

async function awaitPatiently<Reply>(reply: Promise<Reply>): Promise<Reply> {
  try {
    return await timeout(reply, SHORT_TURN_MS);
  } catch (error) {
    if (!(error instanceof TaskTimedOutError)) {
      throw error;
    }
  }
  const interruption = (newcomers.length > 0 ? Promise.resolve() : whenSomebodyComes.promise).then(
    () => {
      throw new GaveWayError('A content took long while others waited');
    },
  );
  return timeout(Promise.race([reply, interruption]), LONGEST_TURN_MS - SHORT_TURN_MS);
}
