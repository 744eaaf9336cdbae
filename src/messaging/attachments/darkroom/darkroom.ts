/**
 * Contents of others are decoded here, and nowhere else, before the user has asked for them. Some are made to do harm: here they
 * cost a file its picture, and nothing more.
 */
import { OURS, type Source } from '../../../core/turns';
import type { Asked, JobName, Report } from './channel';
import { whenRested } from './first-minute';
import { condemn, getDigest, isForgiven, suspect } from './harmful-contents';
import { LostFrameError, work } from './workplace';

/** Shares its turns with all that comes from nobody in particular. */
const SOMEBODY: Source = { person: 'somebody', writer: 'somebody' };

export async function develop<Name extends JobName>(
  name: Name,
  content: Blob,
  asked: Asked<Name>,
  source = SOMEBODY,
): Promise<Report<Name>> {
  // What the user chose just now is never refused for what it did before.
  if (source === OURS) {
    return work(name, content, asked, { source });
  }
  const digest = await getDigest(content);
  // The user has just clicked such a file.
  const isClicked = isForgiven(digest);
  if (!isClicked) {
    await whenRested();
  }
  try {
    return await work(name, content, asked, {
      source: isClicked ? { ...source, isAwaited: true } : source,
      isLastAttempt: isClicked,
      guard: turn => suspect(digest, turn),
    });
  } catch (error) {
    if (error instanceof LostFrameError) {
      await condemn(digest);
    }
    throw error;
  }
}
