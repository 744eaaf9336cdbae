/** The life of the open database: brought up to date at the start, re-keyed, repaired, closed. */
import type { InitializeSqlOptions } from '../../data/operations';
import {
  _initializePaths,
  getCopyPath,
  getDatabasePath,
  removeCopy,
  replaceWithCopy,
} from './database-file';
import { DAMAGED, hasCode } from './error-codes';
import type { OpenFile } from './inspection';
import { checkIntegrity } from './integrity';
import { rekeySchema } from './keying';
import { createMessageOrder, stepsToOrder } from './message-order';
import { updateSchema } from './migrations/update-schema';
import { getUserVersion, setUserVersion } from './migrations/versions';
import {
  assertGlobalInstance,
  type Connection,
  isInitialized,
  setGlobalInstance,
} from './open-instance';
import { openAndSetUpSQLCipher, rebuildWithKey } from './opening';
import { keepHouse } from './upkeep';

/** What opened the file last. */
let openKey = '';
let upkeep: Generator<void> | undefined;

export function initializeSql({ configDir, key }: InitializeSqlOptions): void {
  console.log('initializeSql sqlnode');
  if (isInitialized()) {
    throw new Error('Cannot initialize more than once!');
  }
  if (typeof configDir !== 'string') {
    throw new Error('initialize: configDir is required!');
  }
  if (typeof key !== 'string') {
    throw new Error('initialize: key is required!');
  }
  _initializePaths(configDir);
  removeCopy();
  try {
    openInstance(key, keepHouse);
  } catch (error) {
    if (!hasCode(error, DAMAGED)) {
      throw error;
    }
    console.error('The database is damaged. What can be built anew is built anew:', error);
    rebuildWithKey(key, 4);
    openInstance(key, keepHouse);
  }
}

/**
 * On a failure nothing stays open, so that another key can be tried. Only the first opening prunes: later the windows
 * know what it would delete.
 */
function openInstance(key: string, leaveForLater = stepsToOrder): void {
  const connection = openAndSetUpSQLCipher(getDatabasePath(), { key });
  try {
    assertWritable(connection);
    updateSchema(connection);
    setGlobalInstance(connection);
    createMessageOrder(connection);
    upkeep = leaveForLater();
    upkeep.next();
  } catch (error) {
    setGlobalInstance(null);
    connection.close();
    throw error;
  }
  openKey = key;
}

/** SQLite opens a file that it may not write to as if all were well. Nothing is written here either. */
function assertWritable(connection: Connection): void {
  connection.exec('BEGIN');
  try {
    setUserVersion(connection, getUserVersion(connection));
  } finally {
    connection.exec('ROLLBACK');
  }
}

export function getOpenFile(): OpenFile | undefined {
  return isInitialized() ? { path: getDatabasePath(), key: openKey } : undefined;
}

/** Does a little of what the start has left for later, and answers whether more is left. */
export function keepHouseForAMoment(): boolean {
  return isInitialized() && upkeep?.next().done === false;
}

/**
 * Re-keys a copy and puts it in the file's place. Re-keying the file itself would leave it readable with neither key if
 * the program died in the last moments of it.
 */
export function setSQLPassword(key: string): void {
  if (!isInitialized()) {
    throw new Error('setSQLPassword: db is not initialized');
  }
  removeCopy();
  try {
    makeCopy(key);
  } catch (error) {
    // It may have taken the last of the disk.
    removeCopy();
    throw error;
  }
  close();
  try {
    replaceWithCopy();
  } catch (error) {
    openInstance(openKey);
    throw error;
  }
  openInstance(key);
}

/** Only a copy that opens with the new key, and whose every page can be read, may take the place of the file. */
function makeCopy(key: string): void {
  const connection = assertGlobalInstance();
  // Nothing is left to write when the file closes, so the copy cannot have taken the room for it.
  connection.pragma('wal_checkpoint(TRUNCATE)');
  connection.prepare('VACUUM INTO ?').run(getCopyPath());
  connection.prepare('ATTACH ? AS rekeyed').run(getCopyPath());
  try {
    // A copy that fails is deleted: nothing would need its journal.
    connection.pragma('rekeyed.journal_mode = OFF');
    rekeySchema(connection, 'rekeyed', key);
  } finally {
    connection.exec('DETACH rekeyed');
  }
  const copy = openAndSetUpSQLCipher(getCopyPath(), { key });
  try {
    checkIntegrity(copy);
  } finally {
    copy.close();
  }
}

/**
 * Builds anew what can be. Damage in the data itself is a failure, and leaves the database closed; what else goes wrong,
 * as on a full disk, leaves it as it was.
 */
export function repair(): void {
  if (!isInitialized()) {
    // It was closed while it was being inspected.
    return;
  }
  close();
  try {
    rebuildWithKey(openKey, 4);
  } catch (error) {
    if (hasCode(error, DAMAGED)) {
      throw error;
    }
    console.error('The database could not be repaired:', error);
  }
  openInstance(openKey);
}

export function close(): void {
  if (!isInitialized()) {
    return;
  }
  const connection = assertGlobalInstance();
  setGlobalInstance(null);
  try {
    connection.pragma('optimize');
  } catch (error) {
    console.error('The statistics of the database could not be renewed:', error);
  }
  connection.close();
}
