/** Values that took long to compute, as the waveforms of voice notes. Those used last are kept. */
import { prepare } from './open-instance';
import { count, objectToJSON, readRecord } from './stored-records';

const MAX_ENTRIES = 1000;

export function updateLRUCache({ key, value }: { key: string; value: unknown }): void {
  prepare('INSERT OR REPLACE INTO lru_cache (key, value, accessed_at) VALUES (?, ?, ?)').run(
    key,
    objectToJSON(value),
    Date.now(),
  );
  const surplus = count('SELECT COUNT(*) FROM lru_cache') - MAX_ENTRIES;
  if (surplus > 0) {
    prepare(
      `DELETE FROM lru_cache WHERE key IN (
        SELECT key FROM lru_cache ORDER BY accessed_at ASC LIMIT ?
      )`,
    ).run(surplus);
  }
}

export function getLRUCache(key: string): unknown {
  const value = prepare<string | number>(
    'UPDATE lru_cache SET accessed_at = ? WHERE key = ? RETURNING value',
  )
    .pluck()
    .get(Date.now(), key);
  // The column turns the text of a number into a number.
  return value === undefined ? null : readRecord(String(value));
}
