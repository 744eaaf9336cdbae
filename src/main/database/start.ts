/** The life of the open database: brought up to date and checked at the start, re-keyed, closed. */
import type { InitializeSqlOptions } from '../../data/operations';
import { getConversationCount } from './conversations';
import {
  _initializePaths,
  getCopyPath,
  getDatabasePath,
  removeCopy,
  replaceWithCopy,
} from './database-file';
import { rekeySchema } from './keying';
import { createMessageOrder } from './message-order';
import { getMessageCount } from './messages';
import { updateSchema } from './migrations/update-schema';
import {
  assertGlobalInstance,
  type Connection,
  isInitialized,
  setGlobalInstance,
} from './open-instance';
import { openAndSetUpSQLCipher } from './opening';
import { cleanUpOldOpengroups, cleanUpUnusedNodeForKeyEntries } from './pruning';
import { reportStartupFailure } from './startup-failure';
import { printDbStats } from './statistics';
import { checkIntegrity, vacuumDatabase } from './upkeep';

export const START_CACHE_KIB = 256 * 1024;

/** Gives false after a failure that the user was told of: the process is about to end then. */
export async function initializeSql({
  configDir,
  key,
  messages,
  passwordAttempt,
}: InitializeSqlOptions): Promise<boolean> {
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
  if (typeof messages !== 'object' || messages === null) {
    throw new Error('initialize: message is required!');
  }
  _initializePaths(configDir);
  try {
    openInstance(key);
    return true;
  } catch (error) {
    console.error('error', error);
    if (passwordAttempt) {
      throw error;
    }
    await reportStartupFailure(error, messages);
    return false;
  }
}

/** On a failure nothing stays open, so that another key can be tried. */
function openInstance(key: string): void {
  removeCopy();
  const connection = openFile(getDatabasePath(), key);
  try {
    const usualCache = connection.pragma('cache_size', { simple: true });
    // The start reads the whole file several times; from memory after the first.
    connection.pragma(`cache_size = -${START_CACHE_KIB}`);
    updateSchema(connection);
    checkIntegrity(connection);
    setGlobalInstance(connection);
    cleanUp(connection);
    createMessageOrder(connection);
    connection.pragma(`cache_size = ${usualCache}`);
    connection.pragma('shrink_memory');
  } catch (error) {
    setGlobalInstance(null);
    connection.close();
    throw error;
  }
}

function cleanUp(connection: Connection): void {
  console.log('total message count before cleaning: ', getMessageCount());
  console.log('total conversation count before cleaning: ', getConversationCount());
  cleanUpOldOpengroups();
  cleanUpUnusedNodeForKeyEntries();
  printDbStats();
  console.log('total message count after cleaning: ', getMessageCount());
  console.log('total conversation count after cleaning: ', getConversationCount());
  vacuumDatabase(connection);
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
  replaceWithCopy();
  const connection = openFile(getDatabasePath(), key);
  createMessageOrder(connection);
  setGlobalInstance(connection);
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
  const copy = openFile(getCopyPath(), key);
  try {
    checkIntegrity(copy);
  } finally {
    copy.close();
  }
}

function openFile(path: string, key: string): Connection {
  const connection = openAndSetUpSQLCipher(path, { key });
  if (!connection) {
    throw new Error('db is not set');
  }
  return connection;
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
