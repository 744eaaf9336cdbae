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
  const value = prepare<string | number>('SELECT value FROM lru_cache WHERE key = ?')
    .pluck()
    .get(key);
  if (value === undefined) {
    return null;
  }
  try {
    prepare('UPDATE lru_cache SET accessed_at = ? WHERE key = ?').run(Date.now(), key);
  } catch (error) {
    // Recordings can be heard on a full disk, too.
    console.warn('A computed value may be forgotten too soon:', error);
  }
  // The column turns the text of a number into a number.
  return readRecord(String(value));
}
