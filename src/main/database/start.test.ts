import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { removeDB, replaceWithCopy } from './database-file';
import { createOrUpdateItem } from './items';
import { searchMessages } from './message-search';
import { getMessageById, getMessageCount, removeMessage, saveMessages } from './messages';
import { updateSchema } from './migrations/update-schema';
import { assertGlobalInstance, isInitialized } from './open-instance';
import { getPasswordHash, savePasswordHash } from './password-hash';
import { close, initializeSql, setSQLPassword } from './start';

const RAW_KEY = '0123456789abcdef'.repeat(4);

let configDir: string;
let file: string;

beforeEach(() => {
  configDir = mkdtempSync(path.join(tmpdir(), 'mivra-start-'));
  file = path.join(configDir, 'sql', 'db.sqlite');
});
afterEach(() => {
  close();
  rmSync(configDir, { recursive: true });
});

const open = (key: string) =>
  initializeSql({ configDir, key, messages: {}, passwordAttempt: true });

const message = (id: string) => ({ id, conversationId: 'c7', body: `needle of ${id}` });

test('nothing in the file can be read without its key', async () => {
  await open(RAW_KEY);
  saveMessages([message('m1')]);
  expect(readFileSync(`${file}-wal`).includes('needle')).toBe(false);
  close();
  const stored = readFileSync(file);
  expect([stored.includes('needle'), stored.includes('SQLite format')]).toEqual([false, false]);
});

test.each([
  ['a raw key', RAW_KEY],
  ['a few hex digits', 'ABba12'],
  ['a passphrase', `it's "me"; --`],
  ['an empty text', ''],
])('%s opens its file; another does not, and may be tried first', async (_form, key) => {
  await open(key);
  saveMessages([message('m1')]);
  close();
  await expect(open('wrong password')).rejects.toThrow('db is not set');
  await expect(open('1234')).rejects.toThrow('db is not set');
  await open(key);
  expect(getMessageById('m1')?.body).toBe('needle of m1');
  await expect(open(key)).rejects.toThrow('Cannot initialize more than once!');
  expect(isInitialized()).toBe(true);
});

test('64 hex digits are the key itself', async () => {
  await open(RAW_KEY);
  close();
  // Only a raw key can be given together with the salt that opens the file.
  const salt = readFileSync(file).toString('hex', 0, 16);
  await open(RAW_KEY + salt);
  expect(isInitialized()).toBe(true);
});

test('the file takes a new key and goes back to the old one, with all that it holds', async () => {
  await open(RAW_KEY);
  saveMessages([message('m1'), message('m2')]);
  removeMessage('m1');
  const expectAll = () => expect(searchMessages('needle', 10).map(({ id }) => id)).toEqual(['m2']);
  for (const [oldKey, newKey] of [
    [RAW_KEY, 'my password'],
    ['my password', 'ABC123'],
    ['ABC123', RAW_KEY],
  ] as const) {
    setSQLPassword(newKey);
    savePasswordHash(`hash of ${newKey}`);
    expect(assertGlobalInstance().pragma('journal_mode', { simple: true })).toBe('wal');
    expectAll();
    close();
    await expect(open(oldKey)).rejects.toThrow('db is not set');
    await open(newKey);
    expect(getPasswordHash()).toBe(`hash of ${newKey}`);
    expectAll();
  }
  savePasswordHash('');
  expect(getPasswordHash()).toBeNull();
});

test('one changed byte in the middle of the file is found', async () => {
  await open(RAW_KEY);
  const body = 'x'.repeat(10_000);
  saveMessages(Array.from({ length: 200 }, (_, i) => ({ ...message(`m${i}`), body })));
  close();
  const stored = readFileSync(file);
  const middle = stored.length / 2;
  stored[middle] = (stored[middle] as number) ^ 1;
  writeFileSync(file, stored);
  await expect(open(RAW_KEY)).rejects.toThrow('Cipher integrity check failed');
  expect(isInitialized()).toBe(false);
});

test('a broken search index is built anew', async () => {
  await open(RAW_KEY);
  saveMessages([message('m1')]);
  // SQLite guards these tables even from us.
  assertGlobalInstance().unsafeMode().exec('DELETE FROM messages_fts_data WHERE id > 10');
  close();
  await open(RAW_KEY);
  expect(searchMessages('needle', 10)).toMatchObject([{ id: 'm1' }]);
});

test('a start that fails late closes the file, so that the right password works afterwards', async () => {
  await open('my password');
  createOrUpdateItem({ id: 'number_id', value: 'c7.1' });
  assertGlobalInstance().exec(`UPDATE items SET json = '{' WHERE id = 'number_id'`);
  close();
  await expect(open('my password')).rejects.toThrow(SyntaxError);
  await expect(open('my password')).rejects.toThrow(SyntaxError);
});

test('a file of the older cipher version opens and is brought up to date', async () => {
  mkdirSync(path.dirname(file));
  const older = new Database(file);
  older.pragma("cipher = 'sqlcipher'");
  older.pragma('legacy = 3');
  older.pragma("key = 'old password'");
  older.pragma('journal_mode = WAL');
  updateSchema(older);
  older.exec(`
    INSERT INTO messages (id, conversationId, json, body) VALUES ('m1', 'c7', '{"body":"needle"}', 'needle')
  `);
  older.close();

  await expect(open('wrong password')).rejects.toThrow('db is not set');
  await open('old password');
  const setting = (name: string) => assertGlobalInstance().pragma(name, { simple: true });
  expect([setting('page_size'), setting('secure_delete')]).toEqual([4096, 1]);
  expect(searchMessages('needle', 10)).toMatchObject([{ body: 'needle' }]);
  close();
  await open('old password');
  expect(getMessageCount()).toBe(1);
});

const startProgram = (name: string, ...args: string[]) =>
  spawn(process.execPath, ['scripts/run.mjs', `tests/support/${name}.ts`, configDir, ...args], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });

test('a program killed while it changes the key leaves a whole file', async () => {
  const program = startProgram('rekey-until-killed', RAW_KEY, 'my password');
  const killing = setInterval(() => existsSync(`${file}-copy`) && program.kill('SIGKILL'), 1);
  await once(program, 'exit');
  clearInterval(killing);
  await open(RAW_KEY).catch(() => open('my password'));
  expect(searchMessages('needle', 10)).toHaveLength(1);
  expect(existsSync(`${file}-copy`)).toBe(false);
});

test('a program killed while it saves loses nothing that was saved', async () => {
  const program = startProgram('save-until-killed', RAW_KEY);
  const saved: string[] = [];
  program.on('message', id => {
    saved.push(String(id));
    if (saved.length === 100) {
      program.kill('SIGKILL');
    }
  });
  await once(program, 'exit');
  expect(existsSync(`${file}-wal`)).toBe(true);
  await open(RAW_KEY);
  expect(saved.length).toBeGreaterThanOrEqual(100);
  expect(saved.filter(id => !getMessageById(id))).toEqual([]);
});

test('a copy never takes the place of a file whose log was not written into it', async () => {
  await open(RAW_KEY);
  close();
  writeFileSync(`${file}-copy`, 'copy');
  writeFileSync(`${file}-wal`, 'log');
  expect(replaceWithCopy).toThrow('it left db.sqlite-wal behind');
  expect(readFileSync(`${file}-copy`, 'utf8')).toBe('copy');
});

test('deletes a closed database with all that lies beside it, and no open one', async () => {
  await open(RAW_KEY);
  expect(() => removeDB()).toThrow('removeDB: Cannot erase database when it is open!');
  close();
  writeFileSync(`${file}-copy`, 'what a re-keying left that was cut short');
  removeDB();
  expect(readdirSync(path.dirname(file))).toEqual([]);
  removeDB();
});
