/**
 * Tells the user why neither messages nor files come any more, and what they change stays as it was. Nothing is lost: each
 * message and file is fetched again.
 */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { ToastUtils } from '../../state/toasts';

/** As SQLite and the system put it. */
const DISK_FULL = /disk is full|ENOSPC|EDQUOT/;
/** What does not fit comes again every few seconds. */
const PAUSE_MS = DURATION.MINUTES;
const RETRY_MS = 10 * DURATION.SECONDS;

let toldAt = Number.NEGATIVE_INFINITY;
let wasFull = false;

export const isDiskFull = (error: unknown): boolean => DISK_FULL.test(String(error));

export function tellIfDiskIsFull(error: unknown): void {
  if (!isDiskFull(error)) {
    return;
  }
  wasFull = true;
  if (performance.now() - toldAt > PAUSE_MS) {
    toldAt = performance.now();
    ToastUtils.pushDiskFull();
  }
}

/**
 * For what nobody would tell us again. It waits for the first attempt only: while the disk is full, others follow by
 * themselves and hold up nothing.
 */
export async function storeOnceThereIsRoom(store: () => Promise<unknown>): Promise<void> {
  try {
    await store();
  } catch (error) {
    if (!isDiskFull(error)) {
      throw error;
    }
    tellIfDiskIsFull(error);
    setTimeout(() => {
      storeOnceThereIsRoom(store).catch(failure =>
        log.error('What did not fit on the disk is not stored:', failure),
      );
    }, RETRY_MS);
  }
}

/** Whether something has not fit since this was last asked. */
export function wasDiskFull(): boolean {
  const answer = wasFull;
  wasFull = false;
  return answer;
}
