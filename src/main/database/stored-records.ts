/** Reads records whose query selects their JSON text as its first column. */
import { prepare } from './open-instance';
import { jsonToObject } from './record-text';

export function getRecord<T>(sql: string, ...values: unknown[]): T | null {
  const json = prepare<string>(sql)
    .pluck()
    .get(...values);
  return json === undefined ? null : jsonToObject<T>(json);
}

export function getRecords<T>(sql: string, ...values: unknown[]): T[] {
  return prepare<string>(sql)
    .pluck()
    .all(...values)
    .map(json => jsonToObject<T>(json));
}
