/** Empties the database when an account is deleted or a new one begins. */
import { assertGlobalInstance, tableExists } from './open-instance';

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
        connection.exec(`DELETE FROM ${table}`);
      }
    } catch (error) {
      console.error(`removeAll: skipping delete for ${table}:`, (error as Error).message);
    }
  }
}

export function removeAllWithOutRecipient(): void {
  assertGlobalInstance().exec(ACCOUNT_TABLES.map(table => `DELETE FROM ${table};`).join('\n'));
}
