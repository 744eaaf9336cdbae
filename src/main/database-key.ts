/**
 * Opens the database with its stored key or the user's password, and changes that password.
 *
 * The key stands in `config.json` while there is no password. A change touches that file and the database in turn.
 * While it is under way the file holds the key and tells of a password, too: were the change cut short, the next login
 * finds out which of them opens the database, and ends it.
 */
import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { generateHash, matchesHash } from '../core/password-rules';
import { oneAfterAnother } from '../core/promises';
import { callDatabase } from './database/client';
import { pathOfDatabase } from './database/database-file';
import { hasCode, WRONG_KEY } from './database/error-codes';
import { reportStartupFailure } from './database/startup-failure';
import type { LocaleMessages } from './locale';
import { userConfig, userDataPath } from './user-config';

/** Also when the settings are lost: what opens a database without a stored key can only be a password. */
export function hasPassword(): boolean {
  return (
    userConfig.get('dbHasPassword') === true ||
    (getStoredKey() === undefined && existsSync(pathOfDatabase(userDataPath)))
  );
}

/** For when the stored key turns out not to be that of the database. The next login tries both. */
export function expectPassword(): void {
  userConfig.set('dbHasPassword', true);
}

/** Gives false after a failure that the user was told of: the process is about to end then. */
export async function openDatabase(messages: LocaleMessages): Promise<boolean> {
  try {
    await open(getStoredKey() ?? storeNewKey());
    return true;
  } catch (error) {
    await reportStartupFailure(error, messages);
    return false;
  }
}

/** Fails with a text to show. */
export async function logIn(messages: LocaleMessages, passPhrase: string): Promise<void> {
  const password = passPhrase.trim();
  const key = getStoredKey();
  // An earlier login may have opened it, and then the main window did not open.
  await callDatabase('close');
  if (await opensWith(password, messages)) {
    await markPassword(password);
  } else if (key !== undefined && (await opensWith(key, messages))) {
    await markNoPassword();
  } else {
    throw new Error(messages.invalidPassword);
  }
}

/** Any other failure than a wrong key is told and ends the program: no further try would help, nor would a reset. */
async function opensWith(key: string, messages: LocaleMessages): Promise<boolean> {
  try {
    await open(key);
    return true;
  } catch (error) {
    if (!hasCode(error, WRONG_KEY)) {
      await reportStartupFailure(error, messages);
    }
    return false;
  }
}

function open(key: string): Promise<void> {
  return callDatabase('initializeSql', { configDir: userDataPath, key });
}

const inTurn = oneAfterAnother();

/** Without a new password the database goes back to a key of its own. */
export function changePassword(
  newPassword: string | null,
  oldPassword: string | null,
): Promise<void> {
  return inTurn(async () => {
    const oldHash = await callDatabase('getPasswordHash');
    if (oldHash && !matchesHash(oldPassword ?? '', oldHash)) {
      throw new Error('Failed to set password: the old password is wrong');
    }
    const password = newPassword?.trim();
    await (password ? setPassword(password) : removePassword());
  });
}

/** Settles when no change of the password is under way. */
export function passwordIsSettled(): Promise<void> {
  return inTurn(() => {});
}

async function setPassword(password: string): Promise<void> {
  const before = userConfig.get('dbHasPassword');
  userConfig.set('dbHasPassword', true);
  await changeKey(password, () => userConfig.set('dbHasPassword', before));
  await markPassword(password);
}

async function removePassword(): Promise<void> {
  if (userConfig.get('dbHasPassword') !== true) {
    // The stored key must stay: it is the only one that opens the database.
    return;
  }
  await changeKey(storeNewKey(), () => userConfig.set('key', undefined));
  await markNoPassword();
}

async function changeKey(key: string, undo: () => void): Promise<void> {
  try {
    await callDatabase('setSQLPassword', key);
  } catch (error) {
    // While it is open, it is so with the old key. Else the next login has to find out.
    if (await callDatabase('isInitialized')) {
      undo();
    }
    throw error;
  }
}

async function markPassword(password: string): Promise<void> {
  await callDatabase('savePasswordHash', generateHash(password));
  userConfig.set('dbHasPassword', true);
  userConfig.set('key', undefined);
}

async function markNoPassword(): Promise<void> {
  await callDatabase('removePasswordHash');
  userConfig.set('dbHasPassword', false);
}

function getStoredKey(): string | undefined {
  return userConfig.get('key') as string | undefined;
}

function storeNewKey(): string {
  const key = randomBytes(32).toString('hex');
  userConfig.set('key', key);
  return key;
}
