/**
 * Opens the database with its stored key or the user's password, and changes that password.
 *
 * The key stands in `config.json` while there is no password. A change touches that file and the database in turn.
 * While it is under way the file holds the key and tells of a password, too: were the change cut short, the next start
 * finds out which of them opens the database, and ends it.
 */
import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { generateHash, matchesHash } from '../core/password-rules';
import { oneAfterAnother } from '../core/promises';
import { callDatabase } from './database/client';
import { pathOfDatabase } from './database/database-file';
import { hasCode, WRONG_KEY } from './database/error-codes';
import { reportStartupFailure, startupFailureSurroundings } from './database/startup-failure';
import type { LocaleMessages } from './locale';
import { userConfig, userDataPath } from './user-config';

export function hasPassword(): boolean {
  // Without a database any text would be the password of a new one.
  return hasDatabase() && isPasswordNoted();
}

/** For the start. With a key and a password in the settings only the database can tell which of them opens it. */
export async function isLocked(messages: LocaleMessages): Promise<boolean> {
  const key = getStoredKey();
  if (!hasPassword() || key === undefined) {
    return hasPassword();
  }
  const isOpen = await opensWith(key, messages);
  await callDatabase('close');
  return !isOpen;
}

/** For when the stored key turns out not to be that of the database. */
export function expectPassword(): void {
  userConfig.set('dbHasPassword', true);
}

/** Gives false after a failure that the user was told of: the process is about to end then. */
export async function openDatabase(messages: LocaleMessages): Promise<boolean> {
  const isNew = !hasDatabase();
  try {
    await open(getStoredKey() ?? (isNew ? storeNewKey() : failWithoutKey()));
  } catch (error) {
    await reportStartupFailure(error, messages);
    return false;
  }
  await endChange(messages, isNew);
  return true;
}

/** The settings are lost, and with them whether there is a password: only the user knows. */
function failWithoutKey(): never {
  throw Object.assign(new Error('No key is stored'), { code: WRONG_KEY });
}

/** The stored key has opened the database, so there is no password. Whoever wanted one hears it. */
async function endChange(messages: LocaleMessages, isNew: boolean): Promise<void> {
  const wasRemoved = (await callDatabase('getPasswordHash')) !== null;
  if (!wasRemoved && !isPasswordNoted()) {
    return;
  }
  if (!wasRemoved && !isNew) {
    await startupFailureSurroundings.get().showMessageBox({
      kind: 'warning',
      message: messages.passwordNotSet ?? '',
      buttons: [messages.ok ?? ''],
    });
  }
  await inTurn(async () => {
    // The user may have set one meanwhile.
    if (getStoredKey() !== undefined) {
      await markNoPassword();
    }
  });
}

/** Fails with a text to show. */
export async function logIn(messages: LocaleMessages, passPhrase: string): Promise<void> {
  const password = passPhrase.trim();
  // An earlier login may have opened it, and then the main window did not open.
  await callDatabase('close');
  if (!(await opensWith(password, messages))) {
    throw new Error(messages.invalidPassword);
  }
  await markPassword(password);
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
  if (!isPasswordNoted()) {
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

function markPassword(password: string): Promise<void> {
  return endLater(async () => {
    await callDatabase('savePasswordHash', generateHash(password));
    userConfig.set('dbHasPassword', true);
    userConfig.set('key', undefined);
  });
}

function markNoPassword(): Promise<void> {
  return endLater(async () => {
    userConfig.set('dbHasPassword', false);
    // Last: while it is there, the next start knows that the password was removed, and not one that was never set.
    await callDatabase('removePasswordHash');
  });
}

/** The database has its key already, and a full disk must keep nobody out: what fails now is done at the next start. */
async function endLater(work: () => Promise<void>): Promise<void> {
  try {
    await work();
  } catch (error) {
    console.error('The change of the password is not noted everywhere yet:', error);
  }
}

const hasDatabase = (): boolean => existsSync(pathOfDatabase(userDataPath));

const isPasswordNoted = (): boolean => userConfig.get('dbHasPassword') === true;

function getStoredKey(): string | undefined {
  return userConfig.get('key') as string | undefined;
}

function storeNewKey(): string {
  const key = randomBytes(32).toString('hex');
  userConfig.set('key', key);
  return key;
}
