/** Reads a whole database file, which others may write to meanwhile. */
import type { OpenFile } from './inspection';
import { checkIntegrity } from './integrity';
import { openForReading } from './opening';
import { printDbStats } from './statistics';

/** Answers what is wrong with the file, if anything. */
export function findDamage({ path, key }: OpenFile): string | undefined {
  const connection = openForReading(path, key);
  try {
    // One state of the file for all that follows: SQLite reads the search index by an outline that it keeps, which would
    // be out of date for a later state.
    connection.exec('BEGIN');
    printDbStats(connection);
    checkIntegrity(connection);
    return undefined;
  } catch (error) {
    return (error as Error).message;
  } finally {
    connection.close();
  }
}
