/** Where the database lies. SQLite keeps further files beside it while it is open. */
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';
import { syncFolder } from '../sync-folder';
import { isInitialized } from './open-instance';

const LOG_SUFFIXES = ['-wal', '-journal'];
const COMPANION_SUFFIXES = ['-shm', ...LOG_SUFFIXES];

/** Known from the first opening on, also while the database is closed. */
let databasePath: string | undefined;

export function _initializePaths(configDir: string): void {
  databasePath = pathOfDatabase(configDir);
  mkdirSync(path.dirname(databasePath), { recursive: true, mode: 0o700 });
}

export function pathOfDatabase(configDir: string): string {
  return path.join(configDir, 'sql', 'db.sqlite');
}

export function getDatabasePath(): string {
  if (!databasePath) {
    throw new Error('The path of the database is not known before it has been opened');
  }
  return databasePath;
}

export function removeDB(configDir?: string): void {
  if (isInitialized()) {
    throw new Error('removeDB: Cannot erase database when it is open!');
  }
  if (!databasePath && configDir) {
    _initializePaths(configDir);
  }
  if (databasePath) {
    removeFile(databasePath);
    removeCopy();
  }
}

/** A file that is not there is none to remove. */
function removeFile(target: string): void {
  for (const suffix of ['', ...COMPANION_SUFFIXES]) {
    rmSync(target + suffix, { force: true });
  }
}

/** Where a copy grows that is to replace the database. */
export function getCopyPath(): string {
  return `${getDatabasePath()}-copy`;
}

/** One that was never finished may still open with a key that the user has changed since. */
export function removeCopy(): void {
  removeFile(getCopyPath());
}

/**
 * Puts the finished copy in the database's place, in one step: whenever the program dies, one whole file is there. Both
 * must be closed.
 */
export function replaceWithCopy(): void {
  const target = getDatabasePath();
  const log = LOG_SUFFIXES.map(suffix => target + suffix).find(existsSync);
  if (log) {
    // The next opening would write the old file's pages over the new ones.
    throw new Error(`The database cannot be replaced: it left ${path.basename(log)} behind`);
  }
  const folder = path.dirname(target);
  syncFolder(folder);
  renameSync(getCopyPath(), target);
  syncFolder(folder);
}
