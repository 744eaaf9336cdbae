/** Opens the encrypted file: with today's cipher settings, or with those of older files, which it brings up to date. */
import Database from 'better-sqlite3-multiple-ciphers';
import { keyDatabase } from './keying';
import { migrateSchemaVersion } from './migrations/update-schema';
import { upgradeCipher } from './older-cipher';
import type { Connection } from './open-instance';

/** The versions of the file format: page size, key derivation and authentication codes differ. */
type CipherVersion = 3 | 4;

export function openAndSetUpSQLCipher(
  path: string,
  { key }: { readonly key: string },
): Connection | undefined {
  try {
    return connect(path, key, 4, connection => {
      setJournalRules(connection);
      migrateSchemaVersion(connection);
    });
  } catch (error) {
    console.log('migrateDatabase: Migration without cipher change failed', error);
  }
  try {
    connect(path, key, 3, migrateSchemaVersion).close();
  } catch (error) {
    console.log('migrateDatabase: migrateSchemaVersion failed', error);
    return undefined;
  }
  try {
    upgradeCipher(path, key, copy => connect(copy, key, 4, () => {}));
    return connect(path, key, 4, connection => {
      setJournalRules(connection);
      connection.pragma('foreign_keys = OFF');
    });
  } catch (error) {
    console.log('migrateDatabase: switchToWAL failed', error);
    return undefined;
  }
}

/** A connection whose set-up fails is closed again. A wrong key shows at the set-up's first read. */
function connect(
  path: string,
  key: string,
  version: CipherVersion,
  setUp: (connection: Connection) => void,
): Connection {
  const connection = new Database(path);
  try {
    connection.pragma("cipher = 'sqlcipher'");
    connection.pragma(`legacy = ${version}`);
    keyDatabase(connection, key);
    setConnectionRules(connection);
    setUp(connection);
    return connection;
  } catch (error) {
    connection.close();
    throw error;
  }
}

/** What every connection needs, whichever way its file was opened. */
export function setConnectionRules(connection: Connection): void {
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
