/** The hash of the app password. It is stored exactly as long as there is a password. */
import { createOrUpdateItem, getItemById, removeItemById } from './items';

const PASS_HASH_ID = 'passHash';

export function getPasswordHash(): string | null {
  return (getItemById(PASS_HASH_ID)?.value as string | undefined) ?? null;
}

export function savePasswordHash(hash: string | null | undefined): void {
  if (!hash) {
    removePasswordHash();
    return;
  }
  createOrUpdateItem({ id: PASS_HASH_ID, value: hash });
}

export function removePasswordHash(): void {
  removeItemById(PASS_HASH_ID);
}
