/** Opens the encrypted file: with today's cipher settings, or with those of older files, which it brings up to date. */

import Database from 'better-sqlite3-multiple-ciphers';
import { toPlainName } from '../../core/search-term';
import { hasCode, WRONG_KEY } from './error-codes';
import { keyDatabase } from './keying';
import { migrateSchemaVersion } from './migrations/update-schema';
import type { Connection } from './open-instance';
import { type CipherVersion, rebuildFile } from './rebuilding';

/** Only a wrong key fails with "db is not set"; every other failure is the one that it is. */
export function openAndSetUpSQLCipher(path: string, { key }: { readonly key: string }): Connection {
  try {
    return connect(path, key, 4, connection => {
      setJournalRules(connection);
      migrateSchemaVersion(connection);
    });
  } catch (error) {
    console.log('migrateDatabase: Migration without cipher change failed', error);
    if (!hasCode(error, WRONG_KEY)) {
      throw error;
    }
  }
  try {
    connect(path, key, 3, migrateSchemaVersion).close();
  } catch (error) {
    console.log('migrateDatabase: migrateSchemaVersion failed', error);
    throw hasCode(error, WRONG_KEY)
      ? Object.assign(new Error('db is not set'), { code: WRONG_KEY })
      : error;
  }
  rebuildWithKey(key, 3);
  return connect(path, key, 4, connection => {
    setJournalRules(connection);
    connection.pragma('foreign_keys = OFF');
  });
}

/** The closed file that the start works on. */
export function rebuildWithKey(key: string, oldCipher: CipherVersion): void {
  rebuildFile(oldCipher, key, path => connect(path, key, 4, () => {}));
}

export function openForReading(path: string, key: string): Connection {
  return connect(path, key, 4, () => {}, { readonly: true });
}

/** A connection whose set-up fails is closed again. A wrong key shows at the set-up's first read. */
function connect(
  path: string,
  key: string,
  version: CipherVersion,
  setUp: (connection: Connection) => void,
  options: Database.Options = {},
): Connection {
  const connection = new Database(path, options);
  try {
    connection.pragma("cipher = 'sqlcipher'");
    connection.pragma(`legacy = ${version}`);
    keyDatabase(connection, key);
    setConnectionRules(connection);
    if (connection.pragma('page_count', { simple: true }) === 0) {
      // A new file can so be compacted in small steps.
      connection.pragma('auto_vacuum = INCREMENTAL');
    }
    setUp(connection);
    return connection;
  } catch (error) {
    connection.close();
    throw error;
  }
}

/** What every connection needs, whichever way its file was opened. */
export function setConnectionRules(connection: Connection): void {
  connection.function('plain_name', { deterministic: true }, name =>
    toPlainName(String(name ?? '')),
  );
  // A replacing insert then fires the delete triggers of the row it replaces, so no stale search entry stays behind.
  connection.pragma('recursive_triggers = ON');
  // Sorting and compaction would otherwise write readable pages to the folder for temporary files.
  connection.pragma('temp_store = MEMORY');
  // What is deleted is overwritten at once.
  connection.pragma('secure_delete = ON');
}

function setJournalRules(connection: Connection): void {
  connection.pragma('journal_mode = WAL');
  connection.pragma('synchronous = FULL');
}
