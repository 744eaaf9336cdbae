/** Settings, keys and flags, each under a name. */
import type { StorageItem } from '../../data/records';
import { prepare } from './open-instance';
import { getRecord, getRecords, objectToJSON } from './stored-records';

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
