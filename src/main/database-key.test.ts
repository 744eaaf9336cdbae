import { rmSync } from 'node:fs';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getPasswordHash } from './database/password-hash';
import { close, setSQLPassword } from './database/start';
import { changePassword, hasPassword, logIn, openDatabase } from './database-key';
import { userConfig, userDataPath } from './user-config';

const home = vi.hoisted(() => {
  // The user-data folder is chosen when its module loads.
  delete process.env.XDG_CONFIG_HOME;
  process.env.HOME = `${process.env.TMPDIR ?? '/tmp'}/mivra-key-${process.pid}`;
  return process.env.HOME;
});
const messages = { invalidPassword: 'Invalid password' };

beforeEach(async () => {
  expect(userDataPath.startsWith(home)).toBe(true);
  await openDatabase(messages);
});
afterEach(() => {
  close();
  rmSync(`${userDataPath}/sql`, { recursive: true });
  userConfig.remove();
});
afterAll(() => rmSync(home, { recursive: true }));

test('a password opens the database instead of the stored key, which is gone', async () => {
  changePassword(' secret ', null);
  close();
  expect([hasPassword(), userConfig.get('key')]).toEqual([true, undefined]);
  await expect(logIn(messages, 'Secret')).rejects.toThrow('Invalid password');
  await logIn(messages, 'secret  ');
  expect(() => changePassword(null, 'Secret')).toThrow('the old password is wrong');
  changePassword(null, 'secret');
  close();
  expect([hasPassword(), await openDatabase(messages), getPasswordHash()]).toEqual([
    false,
    true,
    null,
  ]);
});

test('a password that did not reach the database before a crash is not asked for again', async () => {
  userConfig.set('dbHasPassword', true);
  close();
  await logIn(messages, 'secret');
  expect(hasPassword()).toBe(false);
});

test('a password that reached the database before a crash is the only way in', async () => {
  userConfig.set('dbHasPassword', true);
  setSQLPassword('secret');
  close();
  await expect(logIn(messages, 'other')).rejects.toThrow('Invalid password');
  await logIn(messages, 'secret');
  expect([hasPassword(), userConfig.get('key')]).toEqual([true, undefined]);
  expect(getPasswordHash()).toHaveLength(128);
});
