/** The log files, which the main process keeps. */
import { request } from './connection';

const DELETION_TIMEOUT_MS = 5000;

export function deleteAllLogs(): Promise<void> {
  return new Promise((resolve, reject) => {
    const error = new Error('Request to delete all logs timed out');
    const timer = setTimeout(reject, DELETION_TIMEOUT_MS, error);
    request('deleteAllLogs')
      .finally(() => clearTimeout(timer))
      .then(resolve, reject);
  });
}
