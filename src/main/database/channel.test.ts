import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TestDatabase } from '../../../tests/support/database';
import { createMessageRouter, type MessageRouter } from '../../shell/main/messages';
import type { AppWindow } from '../../shell/main/shell';

const push = vi.fn();
const eraseConfiguration = vi.fn();
const mainWindow = { page: 'main', push } as unknown as AppWindow;
let router: MessageRouter;
const sendJob = (...job: unknown[]) => router.call(mainWindow, 'sqlJob', job);

let database: TestDatabase;
beforeEach(async () => {
  vi.resetAllMocks();
  vi.resetModules();
  const { initializeSqlChannel } = await import('./channel');
  router = createMessageRouter();
  const initialize = () =>
    initializeSqlChannel(router, { userDataPath: '/data', eraseConfiguration });
  initialize();
  expect(initialize).toThrow('sqlChannels: already initialized!');
  database = (await import('../../../tests/support/database')).openTestDatabase();
});
afterEach(() => database.end());

test('runs a job and answers the window that sent it', () => {
  sendJob(7, 'createOrUpdateItem', { id: 'a', value: null });
  sendJob(8, 'getItemById', 'a');
  expect(push.mock.calls).toEqual([
    ['sqlReply', 7, null, undefined],
    ['sqlReply', 8, null, { id: 'a', value: null }],
  ]);
});

test.each([
  ['an operation that fails', ['createOrUpdateItem', { id: '' }], 'truthy id'],
  ['an unknown name', ['getEverything'], 'sql channel: getEverything is not an available function'],
  ['an inherited name', ['constructor'], 'sql channel: constructor is not an available function'],
  ['what belongs to the main process', ['setSQLPassword', 'x'], 'is not an available function'],
])('answers with the error of %s', (_case, job, error) => {
  sendJob(1, ...job);
  expect(push).toHaveBeenCalledExactlyOnceWith('sqlReply', 1, expect.stringContaining(error), null);
});

test('a result that cannot be sent becomes an error', () => {
  push.mockImplementationOnce(() => {
    throw new Error('too large');
  });
  sendJob(1, 'getAllItems');
  expect(push).toHaveBeenLastCalledWith('sqlReply', 1, expect.stringContaining('too large'), null);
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
