/**
 * Brings a file of the cipher's third version to the current one. Its pages have another size, which no encrypted file
 * can change, so the contents move to a new file that then takes the old one's place.
 */
import { getCopyPath, removeCopy, replaceWithCopy } from './database-file';
import { keyNotation } from './keying';
import { rebuildFtsTable } from './migrations/full-text-index';
import { setUserVersion } from './migrations/versions';
import type { Connection } from './open-instance';

export function upgradeCipher(
  path: string,
  key: string,
  createDatabase: (path: string) => Connection,
): void {
  removeCopy();
  const connection = createDatabase(getCopyPath());
  try {
    connection.prepare("SELECT sqlite3mc_config('sqlcipher', 'legacy', 3)").get();
    connection.prepare('ATTACH ? AS old KEY ?').run(path, keyNotation(key));
    connection.transaction(copyContents)(connection);
  } finally {
    connection.close();
  }
  replaceWithCopy();
}

/** The search index is built anew: its own tables cannot be copied one by one. */
function copyContents(connection: Connection): void {
  const definitions = connection
    .prepare<[], { type: string; name: string; sql: string }>(
      `SELECT type, name, sql FROM old.sqlite_master
      WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' AND name NOT LIKE 'messages\\_fts%' ESCAPE '\\'`,
    )
    .all();
  for (const { type, name, sql } of definitions) {
    if (type === 'table') {
      connection.exec(sql);
      connection.exec(`INSERT INTO main."${name}" SELECT * FROM old."${name}"`);
    }
  }
  for (const { type, sql } of definitions) {
    if (type === 'index') {
      connection.exec(sql);
    }
  }
  setUserVersion(connection, Number(connection.pragma('old.user_version', { simple: true })));
  if (connection.prepare("SELECT 1 FROM old.sqlite_master WHERE name = 'messages_fts'").get()) {
    rebuildFtsTable(connection);
  }
}
