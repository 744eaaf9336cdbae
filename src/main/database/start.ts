/** The life of the open database: brought up to date and checked at the start, re-keyed, closed. */
import type { InitializeSqlOptions } from '../../data/operations';
import { getConversationCount } from './conversations';
import {
  getCopyPath,
  getDatabasePath,
  initializePaths,
  removeCopy,
  replaceWithCopy,
} from './database-file';
import { rekeySchema } from './keying';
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
  initializePaths(configDir);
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
  const connection = assertGlobalInstance();
  removeCopy();
  connection.prepare('VACUUM INTO ?').run(getCopyPath());
  connection.prepare('ATTACH ? AS rekeyed').run(getCopyPath());
  try {
    rekeySchema(connection, 'rekeyed', key);
  } finally {
    connection.exec('DETACH rekeyed');
  }
  // Only a copy that opens may take the place of the file.
  openFile(getCopyPath(), key).close();
  close();
  replaceWithCopy();
  setGlobalInstance(openFile(getDatabasePath(), key));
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
  } finally {
    connection.close();
  }
}
