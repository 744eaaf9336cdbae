import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  chownSync,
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
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { measureWork } from '../../../tests/support/cpu-time';
import { getConversationById, saveConversation } from './conversations';
import { findDamage } from './damage';
import { removeDB, replaceWithCopy } from './database-file';
import { saveSeenMessageHashes } from './hashes';
import { checkIntegrity } from './integrity';
import { createOrUpdateItem } from './items';
import { getMessagesByConversation } from './message-pages';
import { searchMessages } from './message-search';
import { getMessageById, getMessageCount, removeMessage, saveMessages } from './messages';
import { updateSchema } from './migrations/update-schema';
import { assertGlobalInstance, isInitialized } from './open-instance';
import { getPasswordHash, savePasswordHash } from './password-hash';
import { close, initializeSql, repair, setSQLPassword } from './start';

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

const open = (key: string) => initializeSql({ configDir, key });

const message = (id: string) => ({ id, conversationId: 'c7', body: `needle of ${id}` });

test('nothing in the file can be read without its key', async () => {
  open(RAW_KEY);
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
  open(key);
  saveMessages([message('m1')]);
  close();
  expect(() => open('wrong password')).toThrow('db is not set');
  expect(() => open('1234')).toThrow('db is not set');
  open(key);
  expect(getMessageById('m1')?.body).toBe('needle of m1');
  expect(() => open(key)).toThrow('Cannot initialize more than once!');
  expect(isInitialized()).toBe(true);
});

test('64 hex digits are the key itself', async () => {
  open(RAW_KEY);
  close();
  // Only a raw key can be given together with the salt that opens the file.
  const salt = readFileSync(file).toString('hex', 0, 16);
  open(RAW_KEY + salt);
  expect(isInitialized()).toBe(true);
});

test('the file takes a new key and goes back to the old one, with all that it holds', async () => {
  open(RAW_KEY);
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
    expect(() => open(oldKey)).toThrow('db is not set');
    open(newKey);
    expect(getPasswordHash()).toBe(`hash of ${newKey}`);
    expectAll();
  }
  savePasswordHash('');
  expect(getPasswordHash()).toBeNull();
});

test.each([
  ['a new key', () => setSQLPassword('my password')],
  ['a repair', repair],
])('%s deletes no contact that a window may know by now', (_what, reopen) => {
  open(RAW_KEY);
  createOrUpdateItem({ id: 'number_id', value: 'c7me.1' });
  createOrUpdateItem({ id: 'prune-setting', value: true });
  saveConversation({ id: 'publicChat:room@http://rooms.test', type: 'group' });
  saveConversation({ id: 'c7new', type: 'private' });
  reopen();
  expect(getConversationById('c7new')).not.toBeNull();
});

test('a start needs no room on the disk, however much of the file is free', () => {
  open(RAW_KEY);
  const body = 'x'.repeat(10_000);
  saveMessages(Array.from({ length: 50 }, (_, i) => ({ ...message(`m${i}`), body })));
  removeMessage(Array.from({ length: 49 }, (_, i) => `m${i}`));
  close();
  open(RAW_KEY);
  expect(assertGlobalInstance().pragma('freelist_count', { simple: true })).toBeGreaterThan(50);
});

test('thousands of messages that come in while the file is read are no damage', () => {
  open(RAW_KEY);
  let number = 0;
  const logged = vi.spyOn(console, 'log').mockImplementation(text => {
    if (String(text).endsWith(' count')) {
      saveMessages(Array.from({ length: 60 }, () => message(`m${number++}`)));
    }
  });
  for (let start = 0; start < 5; start += 1) {
    expect(findDamage({ path: file, key: RAW_KEY })).toBeUndefined();
  }
  logged.mockRestore();
  expect(getMessageCount()).toBeGreaterThan(6000);
});

test('a file that can only be read does not open', () => {
  open(RAW_KEY);
  close();
  chmodSync(file, 0o444);
  const isRoot = process.getuid?.() === 0;
  if (isRoot) {
    // Who may write to everything.
    for (const owned of [configDir, path.dirname(file)]) {
      chownSync(owned, 65534, 65534);
    }
    process.seteuid?.(65534);
  }
  try {
    expect(() => open(RAW_KEY)).toThrow(expect.objectContaining({ code: 'SQLITE_READONLY' }));
  } finally {
    if (isRoot) {
      process.seteuid?.(0);
    }
  }
});

describe('a flipped bit', () => {
  /** In a page of this table or index. */
  function flipBit(name: string): void {
    const readPage = assertGlobalInstance()
      .prepare('SELECT MAX(pageno) FROM dbstat WHERE name = ?')
      .pluck();
    const page = Number(readPage.get(name));
    close();
    const stored = readFileSync(file);
    const place = (page - 1) * 4096 + 2000;
    stored[place] = (stored[place] as number) ^ 1;
    writeFileSync(file, stored);
  }

  beforeEach(() => {
    open(RAW_KEY);
    const body = 'needle '.repeat(100);
    saveMessages(Array.from({ length: 200 }, (_, i) => ({ ...message(`m${i}`), body })));
    saveSeenMessageHashes([{ hash: 'seen', expiresAt: 1 }]);
  });

  test.each([
    'messages_fts_data',
    'messages_conversation',
    'sqlite_autoindex_messages_1',
    'seenMessages',
  ])('in %s costs nothing: it is built anew', name => {
    flipBit(name);
    open(RAW_KEY);
    expect(() => checkIntegrity(assertGlobalInstance())).toThrow('Cipher integrity check failed');
    repair();
    checkIntegrity(assertGlobalInstance());
    expect(searchMessages('needle', 500)).toHaveLength(200);
    expect(getMessagesByConversation('c7')).toHaveLength(60);
  });

  test('in the search index of 20,000 messages is mended within a minute', () => {
    // With ids as long as real ones, since it takes long indexes.
    const conversationId = 'c7'.padEnd(66, '0');
    saveMessages(
      Array.from({ length: 20_000 }, (_, i) => ({
        ...message(`${i}`.padEnd(36, 'x')),
        conversationId,
      })),
    );
    flipBit('messages_fts_data');
    open(RAW_KEY);
    expect(measureWork(repair)).toBeLessThan(60_000);
    checkIntegrity(assertGlobalInstance());
    expect(searchMessages('needle', 30_000)).toHaveLength(20_200);
  });

  test('in the messages themselves is damage that nothing repairs', () => {
    flipBit('messages');
    expect(() => {
      open(RAW_KEY);
      repair();
    }).toThrow('malformed');
    expect(isInitialized()).toBe(false);
  });
});

test('a start that fails late closes the file, so that the right password works afterwards', async () => {
  open('my password');
  createOrUpdateItem({ id: 'number_id', value: 'c7.1' });
  assertGlobalInstance().exec('DROP TABLE items');
  close();
  expect(() => open('my password')).toThrow('no such table: items');
  expect(() => open('my password')).toThrow('no such table: items');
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

  expect(() => open('wrong password')).toThrow('db is not set');
  open('old password');
  const setting = (name: string) => assertGlobalInstance().pragma(name, { simple: true });
  expect([setting('page_size'), setting('secure_delete')]).toEqual([4096, 1]);
  expect(searchMessages('needle', 10)).toMatchObject([{ body: 'needle' }]);
  close();
  open('old password');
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
  try {
    open(RAW_KEY);
  } catch {
    open('my password');
  }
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
  open(RAW_KEY);
  expect(saved.length).toBeGreaterThanOrEqual(100);
  expect(saved.filter(id => !getMessageById(id))).toEqual([]);
});

test('a copy never takes the place of a file whose log was not written into it', async () => {
  open(RAW_KEY);
  close();
  writeFileSync(`${file}-copy`, 'copy');
  writeFileSync(`${file}-wal`, 'log');
  expect(replaceWithCopy).toThrow('it left db.sqlite-wal behind');
  expect(readFileSync(`${file}-copy`, 'utf8')).toBe('copy');
});

test('deletes a closed database with all that lies beside it, and no open one', async () => {
  open(RAW_KEY);
  expect(() => removeDB()).toThrow('removeDB: Cannot erase database when it is open!');
  close();
  writeFileSync(`${file}-copy`, 'what a re-keying left that was cut short');
  removeDB();
  expect(readdirSync(path.dirname(file))).toEqual([]);
  removeDB();
});
