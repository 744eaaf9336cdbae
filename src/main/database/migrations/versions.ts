/** The two counters that tell how far a file has been migrated, and the versions that the log names. */
import type { Connection } from '../open-instance';

export function getUserVersion(connection: Connection): number {
  try {
    return Number(connection.pragma('user_version', { simple: true }));
  } catch (error) {
    console.error('getUserVersion error', error);
    // A failed read counts as version 0. In `migrateSchemaVersion` the error still surfaces if the
    // file is unreadable, since the read of `schema_version` that follows catches nothing.
    return 0;
  }
}

export function setUserVersion(connection: Connection, version: number): void {
  if (!Number.isInteger(version)) {
    throw new Error(`setUserVersion: version ${version} is not a number`);
  }
  connection.pragma(`user_version = ${version}`);
}

/** SQLite's own counter of schema changes. Very old files have no other version. */
export function getSchemaVersion(connection: Connection): number {
  return Number(connection.pragma('schema_version', { simple: true }));
}

export function getSQLiteVersion(connection: Connection): string {
  return String(connection.prepare('SELECT sqlite_version()').pluck().get());
}

export function getSQLCipherVersion(connection: Connection): string {
  return String(connection.prepare('SELECT sqlite3mc_version()').pluck().get());
}

export function createMivraSchemaTable(connection: Connection): void {
  // Table and first row appear together, because `updateMivraSchema` tests only whether the table
  // exists.
  connection.transaction(() => {
    connection.exec(`
      CREATE TABLE mivra_schema (id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT, version INTEGER);
      INSERT INTO mivra_schema (version) VALUES (0);
    `);
  })();
}

export function getMivraSchemaVersion(connection: Connection): number {
  // Versions are added as rows, so the highest one counts: 0, 1 and 2 give 2. MAX over an empty
  // table is NULL, which becomes 0.
  const highest = connection.prepare('SELECT MAX(version) FROM mivra_schema').pluck().get();
  return Number(highest ?? 0);
}

export function writeMivraSchemaVersion(version: number, connection: Connection): void {
  connection.prepare('INSERT INTO mivra_schema (version) VALUES (?)').run(version);
}
