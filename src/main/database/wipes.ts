/** Empties the database when an account is deleted or a new one begins. */
import { renewFtsTable } from './migrations/full-text-index';
import { assertGlobalInstance, type Connection, tableExists } from './open-instance';

/** Guard nodes, rooms, cached waveforms and the schema's version stay. */
const ACCOUNT_TABLES = [
  'identityKeys',
  'items',
  'unprocessed',
  'lastHashes',
  'nodesForPubkey',
  'encryptionKeyPairsForClosedGroupV2',
  'seenMessages',
  'conversations',
  'messages',
  'attachment_downloads',
  'messages_fts',
];

export function removeAll(): void {
  const connection = assertGlobalInstance();
  for (const table of [...ACCOUNT_TABLES, 'recipient_address']) {
    try {
      if (tableExists(table)) {
        removeRows(connection, table);
      }
    } catch (error) {
      console.error(`removeAll: skipping delete for ${table}:`, (error as Error).message);
    }
  }
}

export function removeAllWithOutRecipient(): void {
  const connection = assertGlobalInstance();
  for (const table of ACCOUNT_TABLES) {
    removeRows(connection, table);
  }
}

function removeRows(connection: Connection, table: string): void {
  const remove = () => connection.exec(`DELETE FROM ${table}`);
  if (table === 'messages') {
    renewFtsTable(connection, remove);
  } else {
    remove();
  }
}
