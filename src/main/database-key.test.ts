/*
 * Takes an account through setting, using and removing its password, with a real database and real
 * settings in a throwaway home folder. Two places must agree: the settings tell of a password or
 * hold the key, and the database opens with one of the two. Several tests build the states that a
 * crash or a full disk leaves between these places, then check that isLocked, openDatabase and
 * logIn bring them together again. Each test begins with a new account that has no password, open
 * in this process.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, rmSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { connectToDatabaseHere } from '../../tests/support/database';
import { getPasswordHash } from './database/password-hash';
import { close, setSQLPassword } from './database/start';
import { startupFailureSurroundings } from './database/startup-failure';
import {
  changePassword,
  expectPassword,
  hasPassword,
  isLocked,
  logIn,
  openDatabase,
} from './database-key';
import { userConfig, userDataPath } from './user-config';

const home = vi.hoisted(() => {
  // The user-data folder is chosen when its module loads.
  delete process.env.XDG_CONFIG_HOME;
  process.env.HOME = `${process.env.TMPDIR ?? '/tmp'}/mivra-key-${process.pid}`;
  return process.env.HOME;
});
const messages = { invalidPassword: 'Invalid password' };
const showMessageBox = vi.fn(async () => 0);

beforeAll(() => {
  connectToDatabaseHere();
  startupFailureSurroundings.fill({
    showMessageBox,
    writeClipboard: vi.fn(),
    showNotification: vi.fn(),
    closeMainWindow: vi.fn(),
    eraseUserData: vi.fn(),
    askForPassword: vi.fn(),
    exit: vi.fn(),
  });
});

beforeEach(async () => {
  // The clean-up deletes below userDataPath, so that must lie in the throwaway home and not in a
  // real account.
  expect(userDataPath.startsWith(home)).toBe(true);
  await openDatabase(messages);
});
afterEach(() => {
  showMessageBox.mockClear();
  close();
  rmSync(`${userDataPath}/sql`, { recursive: true });
  userConfig.remove();
});
afterAll(() => rmSync(home, { recursive: true }));

test('a password opens the database instead of the stored key, which is gone', async () => {
  await changePassword(' secret ', null);
  close();
  expect([hasPassword(), userConfig.get('key')]).toEqual([true, undefined]);
  // Blanks around a password do not count, but the case of its letters does.
  await expect(logIn(messages, 'Secret')).rejects.toThrow('Invalid password');
  await logIn(messages, 'secret  ');
  await expect(changePassword(null, 'Secret')).rejects.toThrow('the old password is wrong');
  await changePassword(null, 'secret');
  close();
  // The order counts: getPasswordHash reads the database that openDatabase has just opened.
  expect([hasPassword(), await openDatabase(messages), getPasswordHash()]).toEqual([
    false,
    true,
    null,
  ]);
});

test('whoever logged in and got no main window can log in again', async () => {
  await changePassword('secret', null);
  // The database is still open from the change, yet a wrong password is turned away.
  await expect(logIn(messages, 'other')).rejects.toThrow('Invalid password');
  await logIn(messages, 'secret');
  expect(showMessageBox).not.toHaveBeenCalled();
});

test('of an erased account no password is left, though the settings tell of one', async () => {
  await changePassword('secret', null);
  close();
  // Only the database goes; the settings still say that there is a password.
  rmSync(`${userDataPath}/sql`, { recursive: true });
  expect(await isLocked(messages)).toBe(false);
  await openDatabase(messages);
  close();
  expect([await isLocked(messages), showMessageBox.mock.calls]).toEqual([false, []]);
});

test('a removal of the password that was cut short is ended without a word', async () => {
  await changePassword('secret', null);
  // The state between two steps: the settings hold a key and the database takes it, but the note
  // of a password is still there.
  userConfig.set('key', 'ab'.repeat(32));
  setSQLPassword('ab'.repeat(32));
  close();
  expect(await isLocked(messages)).toBe(false);
  await openDatabase(messages);
  expect([hasPassword(), getPasswordHash(), showMessageBox.mock.calls]).toEqual([false, null, []]);
});

test('a removal of the password that a full disk did not let us note is ended without a word', async () => {
  await changePassword('secret', null);
  // Taken before the spy is in place, since calling userConfig.set from within the mock would call
  // the mock again.
  const { set } = userConfig;
  const full = vi.spyOn(userConfig, 'set').mockImplementation((key, value) => {
    if (value === false) {
      throw new Error('ENOSPC');
    }
    set(key, value);
  });
  // This does not reject although noting false has failed; the next opening makes up for it.
  await changePassword(null, 'secret');
  full.mockRestore();
  close();
  expect(await isLocked(messages)).toBe(false);
  await openDatabase(messages);
  expect([hasPassword(), getPasswordHash(), showMessageBox.mock.calls]).toEqual([false, null, []]);
});

test('whenever the program is killed, only the old or the new password opens the account', async () => {
  // What the account may open with: current is the last password known to hold, next the one it is
  // being changed to. An empty text means none.
  let [current, next] = ['', ''];
  for (let round = 0; round < 8; round += 1) {
    const args = ['tests/support/change-password-until-killed.ts', 'wrong', 'first', 'second'];
    const program = spawn(process.execPath, ['scripts/run.mjs', ...args], {
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      env: { ...process.env, HOME: `${home}/other` },
    });
    const [found] = await once(program, 'message');
    expect([current, next]).toContain(found.current);
    // Whoever wanted a password and has none hears it.
    expect(found.told).toEqual(next && !found.current ? ['not set'] : []);
    expect(found.files).not.toContain('db.sqlite-copy');
    next = found.current;
    current = next;
    program.on('message', (news: { current?: string; next?: string }) => {
      // Defaults are taken from left to right: news of next alone keeps current, and news of
      // current alone, say "first", sets next to "first" as well.
      ({ current = current, next = current } = news);
    });
    setTimeout(() => program.kill('SIGKILL'), Math.random() * 1500);
    await once(program, 'close');
  }
});

test('a password that reached the database before a crash is the only way in', async () => {
  userConfig.set('dbHasPassword', true);
  // The settings announce a password and still hold the old key, while the database already takes
  // only the password.
  setSQLPassword('secret');
  close();
  await expect(logIn(messages, 'other')).rejects.toThrow('Invalid password');
  await logIn(messages, 'secret');
  expect([hasPassword(), userConfig.get('key')]).toEqual([true, undefined]);
  expect(getPasswordHash()).toHaveLength(128);
});

test('a database whose settings are lost says what to do, and still opens with its password', async () => {
  await changePassword('secret', null);
  close();
  userConfig.remove();
  expect([await isLocked(messages), await openDatabase(messages)]).toEqual([false, false]);
  expect(showMessageBox).toHaveBeenCalledWith(
    expect.objectContaining({ detail: expect.stringContaining('databaseKeyWrong') }),
  );
  // A new key would open nothing, and look like the one that a copy of the settings brings back.
  expect(userConfig.get('key')).toBeUndefined();
  // Without this call isLocked stays false, as seen above, and nobody would be asked for the
  // password.
  expectPassword();
  expect(await isLocked(messages)).toBe(true);
  await logIn(messages, 'secret');
  expect([hasPassword(), userConfig.get('key')]).toEqual([true, undefined]);
});

test('removing a password where there is none leaves the only key as it is', async () => {
  const key = userConfig.get('key');
  await changePassword(null, null);
  expect(userConfig.get('key')).toBe(key);
});

describe('a change of the password that fails, as on a full disk,', () => {
  // Nothing can be written where the copy is to grow.
  const blockCopy = () => mkdirSync(`${userDataPath}/sql/db.sqlite-copy`);

  test('leaves no password to be asked for', async () => {
    blockCopy();
    await expect(changePassword('secret', null)).rejects.toThrow();
    expect([hasPassword(), userConfig.get('key')]).toEqual([false, expect.any(String)]);
  });

  test('leaves the password that there is', async () => {
    await changePassword('secret', null);
    // Only now, since the first change needs room for its copy too.
    blockCopy();
    await expect(changePassword(null, 'secret')).rejects.toThrow();
    expect([hasPassword(), userConfig.get('key')]).toEqual([true, undefined]);
  });
});

test('a right password that meets another failure is not called wrong', async () => {
  await changePassword('secret', null);
  close();
  const file = `${userDataPath}/sql/db.sqlite`;
  rmSync(file);
  // A folder in place of the file cannot be opened with any password.
  mkdirSync(file);
  // Whether the login rejects is left open; what counts is the message that it shows.
  await logIn(messages, 'secret').catch(() => {});
  expect(showMessageBox).toHaveBeenCalledWith(
    expect.objectContaining({ detail: expect.stringContaining('databaseNotAccessible') }),
  );
});
