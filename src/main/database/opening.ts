/** Opens the encrypted file: with today's cipher settings, or with those of older files, which it brings up to date. */
import Database from 'better-sqlite3-multiple-ciphers';
import type { Connection } from './open-instance';

/** What every connection needs, whichever way its file was opened. */
export function setConnectionRules(connection: Connection): void {
  // A replacing insert then fires the delete triggers of the row it replaces, so no stale search entry stays behind.
  connection.pragma('recursive_triggers = ON');
  // Sorting and compaction would otherwise write readable pages to the folder for temporary files.
  connection.pragma('temp_store = MEMORY');
}
