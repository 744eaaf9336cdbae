/** Settings, keys and flags, each under a name. */
import type { StorageItem } from '../../data/records';
import { prepare } from './open-instance';
import { getRecord, objectToJSON, readRecord } from './stored-records';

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
  return prepare<{ id: string; json: string }>('SELECT id, json FROM items ORDER BY id ASC')
    .all()
    .flatMap(({ id, json }) => readRecord<StorageItem>(json) ?? recoverFlag(id));
}

/** A flag of `data/registration.ts` has but one value. Without it the program would begin anew, and delete everything. */
const recoverFlag = (id: string): StorageItem[] =>
  String(id).startsWith('chromiumRegistrationDone') ? [{ id, value: '' }] : [];

export function removeItemById(id: string): void {
  prepare('DELETE FROM items WHERE id = ?').run(id);
}
