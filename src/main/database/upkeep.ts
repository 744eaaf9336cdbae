/** What a start does to the whole file: it checks each page and takes out the gaps. */
import { renewFtsTable } from './migrations/full-text-index';
import type { Connection } from './open-instance';

/**
 * Reads every page. The cipher's own check is unknown to this library and would answer nothing, as if all were well; but
 * a page whose authentication code is wrong cannot be read, and the database's check stumbles over it.
 */
export function checkIntegrity(connection: Connection): void {
  let result: string;
  try {
    result = String(connection.pragma('quick_check(1)', { simple: true }));
  } catch (error) {
    result = `unable to get the page: ${(error as Error).message}`;
  }
  if (/(unable|failed) to get (the )?page/.test(result)) {
    console.error('Database cipher integrity check failed:', result);
    throw new Error(`Cipher integrity check failed: ${result}`);
  }
  if (/fts5/i.test(result)) {
    // All else is well, since the search index is checked last; and the messages still have what it held.
    console.error('The search index is broken and is built anew:', result);
    renewFtsTable(connection);
    return;
  }
  if (result !== 'ok') {
    console.error('Database integrity check failed:', result);
    throw new Error(`Integrity check failed: ${result}`);
  }
}

export function vacuumDatabase(connection: Connection): void {
  const start = Date.now();
  console.log('Vacuuming DB. This might take a while.');
  const readHighestRow = connection.prepare('SELECT MAX(rowid) FROM messages').pluck();
  const highestRow = readHighestRow.get();
  connection.exec('VACUUM');
  // The log has become as large as the file.
  connection.pragma('wal_checkpoint(TRUNCATE)');
  // Compaction may number the rows anew, without gaps. The search index would then follow the wrong messages.
  if (readHighestRow.get() !== highestRow) {
    renewFtsTable(connection);
  }
  console.log(`Vacuuming DB Finished in ${Date.now() - start}ms.`);
}
