/**
 * Tells the user why neither messages nor files come any more, and what they change stays as it was. Nothing is lost: each
 * message and file is fetched again.
 */
import { DURATION } from '../../core/constants';
import { ToastUtils } from '../../state/toasts';

/** As SQLite and the system put it. */
const DISK_FULL = /disk is full|ENOSPC|EDQUOT/;
/** What does not fit comes again every few seconds. */
const PAUSE_MS = DURATION.MINUTES;

let toldAt = Number.NEGATIVE_INFINITY;

export function tellIfDiskIsFull(error: unknown): void {
  if (DISK_FULL.test(String(error)) && performance.now() - toldAt > PAUSE_MS) {
    toldAt = performance.now();
    ToastUtils.pushDiskFull();
  }
}
