/**
 * Opens the database with its stored key or the user's password, and changes that password.
 *
 * The key stands in `config.json` while there is no password. A change touches that file and the database in turn;
 * while it is under way the file holds both marks, so that one cut short locks nobody out.
 */
import { createHash, randomBytes } from 'node:crypto';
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
export async function logIn(messages: LocaleMessages, password: string): Promise<void> {
  const open = (key: string) =>
    initializeSql({ configDir: userDataPath, key, messages, passwordAttempt: true });
  try {
    await open(password.trim());
  } catch (error) {
    const key = userConfig.get('key') as string | undefined;
    const { message } = error as Error;
    if (message !== 'db is not set') {
      throw error;
    }
    if (!key) {
      throw new Error(messages.invalidPassword);
    }
    // The last change of the password was cut short before it reached the database, or right after.
    await open(key).catch(() => {
      throw new Error(messages.invalidPassword);
    });
  }
}

/** Without a new password the database goes back to a key of its own. */
export function changePassword(newPassword: string | null, oldPassword: string | null): void {
  const oldHash = getPasswordHash();
  if (oldHash && hashOf(oldPassword ?? '') !== oldHash) {
    throw new Error('Failed to set password: the old password is wrong');
  }
  if (!newPassword) {
    setSQLPassword(storeNewKey());
    removePasswordHash();
    userConfig.set('dbHasPassword', false);
    return;
  }
  userConfig.set('dbHasPassword', true);
  setSQLPassword(newPassword.trim());
  savePasswordHash(hashOf(newPassword));
  userConfig.set('key', undefined);
}

function storeNewKey(): string {
  const key = randomBytes(32).toString('hex');
  userConfig.set('key', key);
  return key;
}

function hashOf(password: string): string {
  return createHash('sha512').update(password.trim()).digest('hex');
}
