/**
 * Stored records: what most tables have in common. A row's column `json` holds the whole record as plain JSON, nothing
 * added and nothing converted on the way; its other columns are there for queries.
 */
import { prepare } from './open-instance';

export function objectToJSON(record: unknown): string {
  return JSON.stringify(record);
}

export function jsonToObject<T>(text: string): T {
  return JSON.parse(text) as T;
}

/** One that cannot be read counts as missing: it must not take the others with it. The error would quote it. */
export function readRecord<T>(json: string): T | null {
  try {
    return jsonToObject<T | null>(json);
  } catch {
    console.error(`A stored record of ${json.length} characters cannot be read, and is left out`);
    return null;
  }
}

/** The query selects the column `json` first. */
export function getRecord<T>(sql: string, ...values: unknown[]): T | null {
  const json = prepare<string>(sql)
    .pluck()
    .get(...values);
  return json === undefined ? null : readRecord<T>(json);
}

/** The query selects the column `json` first. */
export function getRecords<T>(sql: string, ...values: unknown[]): T[] {
  return prepare<string>(sql)
    .pluck()
    .all(...values)
    .map(json => readRecord<T>(json))
    .filter(record => record !== null);
}

/** The query selects a count. */
export function count(sql: string, ...values: unknown[]): number {
  return prepare<number>(sql)
    .pluck()
    .get(...values) as number;
}

/** One record or several. The caller's name stands in the error. */
export function removeRecords(
  table: 'conversations' | 'messages' | 'unprocessed',
  ids: string | readonly string[],
  caller: string,
): void {
  const list = typeof ids === 'string' ? [ids] : ids;
  if (list.length === 0) {
    throw new Error(`${caller}: No ids to delete!`);
  }
  prepare(`DELETE FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`).run(
    JSON.stringify(list),
  );
}
