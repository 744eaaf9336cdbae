/** Row counts for the log: they tell what a slow or growing database is made of. */
import { type Connection, prepare } from './open-instance';

const TABLES = [
  'attachment_downloads',
  'conversations',
  'encryptionKeyPairsForClosedGroupV2',
  'guardNodes',
  'identityKeys',
  'items',
  'lastHashes',
  'mivra_schema',
  'messages',
  'messages_fts',
  'messages_fts_config',
  'messages_fts_content',
  'messages_fts_data',
  'messages_fts_docsize',
  'messages_fts_idx',
  'nodesForPubkey',
  'openGroupRoomsV2',
  'recipient_address',
  'seenMessages',
  'sqlite_sequence',
  'sqlite_stat1',
  'sqlite_stat4',
  'unprocessed',
] as const;

export function printDbStats(connection: Connection): void {
  for (const table of TABLES) {
    console.log(`${table} count`, getEntriesCountInTable(table, connection));
  }
}

function getEntriesCountInTable(table: (typeof TABLES)[number], connection: Connection): number {
  try {
    return prepare<number>(`SELECT COUNT(*) FROM ${table}`, connection).pluck().get() as number;
  } catch (error) {
    console.warn(`Counting the rows of ${table} failed:`, (error as Error).message);
    return 0;
  }
}
