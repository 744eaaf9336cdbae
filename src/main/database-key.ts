/**
 * Opens the database with its stored key or the user's password, and changes that password.
 *
 * The key stands in `config.json` while there is no password. A change touches that file and the database in turn.
 * While it is under way the file holds the key and tells of a password, too: were the change cut short, the next login
 * finds out which of them opens the database, and ends it.
 */
import { createHash, randomBytes } from 'node:crypto';
import { syncFolder } from './database/database-file';
import { getPasswordHash, removePasswordHash, savePasswordHash } from './database/password-hash';
import { initializeSql, setSQLPassword } from './database/start';
import type { LocaleMessages } from './locale';
import { userConfig, userDataPath } from './user-config';

export function hasPassword(): boolean {
  return userConfig.get('dbHasPassword') === true;
}

export async function openDatabase(messages: LocaleMessages): Promise<boolean> {
  const key = (userConfig.get('key') as string | undefined) ?? storeNewKey();
  return initializeSql({ configDir: userDataPath, key, messages });
}

/** Fails with a text to show. */
export async function logIn(messages: LocaleMessages, passPhrase: string): Promise<void> {
  const open = (key: string) =>
    initializeSql({ configDir: userDataPath, key, messages, passwordAttempt: true });
  const password = passPhrase.trim();
  try {
    await open(password);
    markPassword(password);
  } catch (error) {
    if ((error as Error).message !== 'db is not set') {
      throw error;
    }
    const key = userConfig.get('key') as string | undefined;
    const isOpen = key !== undefined && (await open(key).catch(() => false));
    if (!isOpen) {
      throw new Error(messages.invalidPassword);
    }
    markNoPassword();
  }
}

/** Without a new password the database goes back to a key of its own. */
export function changePassword(newPassword: string | null, oldPassword: string | null): void {
  const oldHash = getPasswordHash();
  if (oldHash && hashOf((oldPassword ?? '').trim()) !== oldHash) {
    throw new Error('Failed to set password: the old password is wrong');
  }
  const password = newPassword?.trim();
  if (password) {
    userConfig.set('dbHasPassword', true);
    setSQLPassword(password);
    markPassword(password);
  } else {
    setSQLPassword(storeNewKey());
    markNoPassword();
  }
}

function markPassword(password: string): void {
  savePasswordHash(hashOf(password));
  userConfig.set('key', undefined);
}

function markNoPassword(): void {
  removePasswordHash();
  userConfig.set('dbHasPassword', false);
}

function storeNewKey(): string {
  const key = randomBytes(32).toString('hex');
  userConfig.set('key', key);
  // Were a power cut to undo this, nothing would open the database any more.
  syncFolder(userDataPath);
  return key;
}

function hashOf(password: string): string {
  return createHash('sha512').update(password).digest('hex');
}
