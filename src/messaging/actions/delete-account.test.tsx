import { beforeEach, expect, test, vi } from 'vitest';
import { confirm } from '../../../tests/support/screen-store';
import { createTestStore } from '../../../tests/support/stage';
import { forceNetworkDeletion } from '../../network/network-deletion';
import { whenAllIsStored } from '../conversations/being-stored';
import {
  deleteEverythingAndNetworkData,
  sendConfigMessageAndDeleteEverything,
} from './delete-account';

/** What was done, in its order; and what fails, how many times yet. */
const { done, failures, step } = vi.hoisted(() => {
  const done: string[] = [];
  const failures: Record<string, number> = {};
  const step = (what: string) => async () => {
    if (failures[what]) {
      failures[what] -= 1;
      throw new Error(`The ${what} cannot be deleted`);
    }
    done.push(what);
  };
  return { done, failures, step };
});
vi.mock('../../shell/page/logs', () => ({ deleteAllLogs: step('logs') }));
vi.mock('../../data/data', () => ({
  Data: {
    removeAll: step('rows'),
    close: step('connection'),
    removeDB: step('database'),
    removeOtherData: step('files'),
  },
}));
vi.mock('../account/configuration-sync', () => ({
  forceSyncConfigurationNowIfNeeded: step('news'),
}));
vi.mock('../../shell/page/connection', () => ({
  send: (...message: unknown[]) => done.push(message.join(' ')),
}));
vi.mock('../../network/network-deletion', () => ({ forceNetworkDeletion: vi.fn() }));

beforeEach(() => {
  globalThis.inboxStore = createTestStore();
  done.length = 0;
});

const BEGIN = 'eraseAtEnd true';
const WIPE = ['logs', 'rows', 'connection', 'database', 'files', 'resetDatabase'];

test('other devices hear of the last changes first, and the program does not end before all is deleted', async () => {
  sendConfigMessageAndDeleteEverything();
  await whenAllIsStored();
  expect(done).toEqual([BEGIN, 'news', ...WIPE]);
});

test('a step that fails keeps none from its work, and is tried once more', async () => {
  Object.assign(failures, { logs: 1, database: 2 });
  vi.mocked(forceNetworkDeletion).mockResolvedValue([]);
  await deleteEverythingAndNetworkData();
  expect(done).toEqual([BEGIN, 'rows', 'connection', 'files', 'logs', 'resetDatabase']);
});

test.each([
  ['some nodes refuse', async () => ['ab', 'cd'], 'Data not deleted by those Master Nodes: ab, cd'],
  ['no node answers', async () => null, 'Data not deleted with an unknown error.'],
  ['they cannot be asked', () => Promise.reject(new Error('No key')), 'unknown error'],
])('while %s, nothing goes without a second question', async (_, deletion, message) => {
  vi.mocked(forceNetworkDeletion).mockImplementation(deletion);
  await deleteEverythingAndNetworkData();
  expect(globalThis.inboxStore?.getState().modals.confirmModal?.message).toContain(message);
  expect(done.splice(0)).toEqual([BEGIN, 'eraseAtEnd false']);
  await confirm();
  expect(done).toEqual([BEGIN, ...WIPE]);
});
