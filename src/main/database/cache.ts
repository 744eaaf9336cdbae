/** A cache that keeps the entries used last, and the wallet address behind each transaction. */
import type { RecipientAddressRecord } from '../../data/records';
import { prepare } from './open-instance';
import { jsonToObject, objectToJSON } from './record-text';

const MAX_ENTRIES = 1000;

export function updateLRUCache({ key, value }: { key: string; value: unknown }): void {
  prepare('INSERT OR REPLACE INTO lru_cache (key, value, accessed_at) VALUES (?, ?, ?)').run(
    key,
    objectToJSON(value),
    Date.now(),
  );
  const surplus = countEntries() - MAX_ENTRIES;
  if (surplus > 0) {
    prepare(
      `DELETE FROM lru_cache WHERE key IN (
        SELECT key FROM lru_cache ORDER BY accessed_at ASC LIMIT ?
      )`,
    ).run(surplus);
  }
}

function countEntries(): number {
  return prepare<number>('SELECT COUNT(*) FROM lru_cache').pluck().get() as number;
}

export function getLRUCache(key: string): unknown {
  const value = prepare<string | number>(
    'UPDATE lru_cache SET accessed_at = ? WHERE key = ? RETURNING value',
  )
    .pluck()
    .get(Date.now(), key);
  // The column turns the text of a number into a number.
  return value === undefined ? null : jsonToObject(String(value));
}

export function saveRecipientAddress({ tx_hash, address }: RecipientAddressRecord): void {
  prepare('INSERT INTO recipient_address (tx_hash, address) VALUES (?, ?)').run(tx_hash, address);
}

export function getRecipientAddress(txHash: string): RecipientAddressRecord | [] {
  const sql = 'SELECT address, tx_hash FROM recipient_address WHERE tx_hash = ? LIMIT 1';
  return prepare<RecipientAddressRecord>(sql).get(txHash) ?? [];
}
