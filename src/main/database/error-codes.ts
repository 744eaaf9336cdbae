/** The codes of SQLite's errors that we act on. Some come with an addition, as SQLITE_CORRUPT_INDEX. */

/** The file is no database, or the key is not its key. */
export const WRONG_KEY = 'SQLITE_NOTADB';
export const DAMAGED = 'SQLITE_CORRUPT';
/** SQLite says the second when there is no room to open a file at all. The others are the system's. */
export const DISK_FULL = ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT'];

export function hasCode(error: unknown, ...codes: readonly string[]): boolean {
  const own = String((error as { code?: unknown } | null)?.code);
  return codes.some(code => own.startsWith(code));
}
