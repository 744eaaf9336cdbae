/**
 * Contents of others are decoded here, and nowhere else, before the user has asked for them. Some are made to do harm: here they
 * cost a file its picture, and nothing more.
 */
import { DURATION } from '../../../core/constants';
import type { Asked, JobName, Report } from './channel';
import { whenRested } from './first-minute';
import { condemn, getDigest, suspect } from './harmful-contents';
import { createWorkplace, type Guard, LostFrameError } from './workplace';

const work = createWorkplace(4 * DURATION.SECONDS);
/** What is large, or comes while the machine is busy, gets its time here and holds up no others. */
const workPatiently = createWorkplace(30 * DURATION.SECONDS);

export async function develop<Name extends JobName>(
  name: Name,
  content: Blob,
  asked: Asked<Name>,
  /** Files that the user chose are never refused for what they did before. */
  isAskedFor = false,
): Promise<Report<Name>> {
  if (isAskedFor) {
    return tryTwice(decode => decode(), name, content, asked);
  }
  await whenRested();
  const digest = await getDigest(content);
  try {
    return await tryTwice(decode => suspect(digest, decode), name, content, asked);
  } catch (error) {
    if (error instanceof LostFrameError) {
      await condemn(digest);
    }
    throw error;
  }
}

async function tryTwice<Name extends JobName>(
  guard: Guard,
  name: Name,
  content: Blob,
  asked: Asked<Name>,
): Promise<Report<Name>> {
  try {
    return await work(guard, name, content, asked);
  } catch (error) {
    if (error instanceof LostFrameError) {
      return workPatiently(guard, name, content, asked);
    }
    throw error;
  }
}
