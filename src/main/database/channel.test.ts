import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  connectToDatabaseHere,
  openTestDatabase,
  type TestDatabase,
} from '../../../tests/support/database';
import { type PageFrame, unpackFrame } from '../../shell/frames';
import { createMessageRouter } from '../../shell/main/messages';
import type { AppWindow } from '../../shell/main/shell';
import { initializeSqlChannel } from './channel';

const eraseConfiguration = vi.fn();
const router = createMessageRouter();
const replies: (readonly unknown[])[] = [];
const mainWindow = {
  page: 'main',
  pushFrame: (frame: Uint8Array) => replies.push(unpackFrame<PageFrame>(frame)),
} as unknown as AppWindow;
const sendJob = (...job: unknown[]) => router.call(mainWindow, 'sqlJob', job);

beforeAll(() => {
  connectToDatabaseHere();
  const initialize = () =>
    initializeSqlChannel(router, { userDataPath: '/data', eraseConfiguration });
  initialize();
  expect(initialize).toThrow('sqlChannels: already initialized!');
});

let database: TestDatabase;
beforeEach(() => {
  replies.length = 0;
  database = openTestDatabase();
});
afterEach(() => database.end());
afterAll(() => vi.restoreAllMocks());

test('does the jobs in order and answers the window that sent them', async () => {
  sendJob(7, 'createOrUpdateItem', { id: 'a', value: null });
  await sendJob(8, 'getItemById', 'a');
  expect(replies).toEqual([
    [0, 'sqlReply', [7, null, undefined]],
    [0, 'sqlReply', [8, null, { id: 'a', value: null }]],
  ]);
});

test.each([
  ['an operation that fails', ['createOrUpdateItem', { id: '' }], 'truthy id'],
  ['an unknown name', ['getEverything'], 'sql channel: getEverything is not an available function'],
  ['an inherited name', ['constructor'], 'sql channel: constructor is not an available function'],
  ['what belongs to the main process', ['setSQLPassword', 'x'], 'is not an available function'],
])('answers with the error of %s', async (_case, job, error) => {
  await sendJob(1, ...job);
  expect(replies).toEqual([[0, 'sqlReply', [1, expect.stringContaining(error), null]]]);
});

test('a result that cannot be sent becomes an error', async () => {
  const tooLarge = vi.spyOn(JSON, 'parse').mockReturnValue({ value: 1n << 70n });
  database.connection.exec(`INSERT INTO items (id, json) VALUES ('a', '{}')`);
  await sendJob(1, 'getItemById', 'a');
  tooLarge.mockRestore();
  expect(replies).toEqual([[0, 'sqlReply', [1, expect.stringContaining('BigInt'), null]]]);
});

test('a failed erase of the configuration fails the request', () => {
  eraseConfiguration.mockImplementation(() => {
    throw new Error('not permitted');
  });
  expect(() => router.call(mainWindow, 'eraseConfiguration', [])).toThrow('not permitted');
});

test('no other window runs jobs', () => {
  const passwordWindow = { ...mainWindow, page: 'password' } as const;
  expect(() => router.call(passwordWindow, 'sqlJob', [1, 'getAllItems'])).toThrow('cannot call');
});
