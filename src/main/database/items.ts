/** Settings, keys and flags, and the identity keys that older closed groups left behind. */
import type { IdentityKeyRecord, StorageItem } from '../../data/records';
import { assertGlobalInstanceOrInstance, type Connection, prepare } from './open-instance';
import { jsonToObject, objectToJSON } from './record-text';
import { getRecord, getRecords } from './stored-records';

export function createOrUpdateItem(item: StorageItem): void {
  if (!item.id) {
    throw new Error('createOrUpdate: Provided data did not have a truthy id');
  }
  prepare('INSERT OR REPLACE INTO items (id, json) VALUES (?, ?)').run(item.id, objectToJSON(item));
}

export function getItemById(id: string): StorageItem | null {
  return getRecord('SELECT json FROM items WHERE id = ?', id);
}

export function getAllItems(): StorageItem[] {
  return getRecords('SELECT json FROM items ORDER BY id ASC');
}

export function removeItemById(id: string): void {
  prepare('DELETE FROM items WHERE id = ?').run(id);
}

export function getIdentityKeyById(id: string, connection?: Connection): IdentityKeyRecord | null {
  const sql = 'SELECT json FROM identityKeys WHERE id = ?';
  const json = prepare<string>(sql, assertGlobalInstanceOrInstance(connection)).pluck().get(id);
  return json === undefined ? null : jsonToObject(json);
}
