/**
 * Each step of the database's start with 100,000 messages, beside one plain pass over the same file: no start that checks
 * its file can be quicker. Opening takes a millisecond or two and is left out.
 */
import { saveConversation } from '../src/main/database/conversations';
import { createOrUpdateItem } from '../src/main/database/items';
import { createMessageOrder } from '../src/main/database/message-order';
import { saveMessages } from '../src/main/database/messages';
import { cleanUpOldOpengroups, cleanUpUnusedNodeForKeyEntries } from '../src/main/database/pruning';
import { START_CACHE_KIB } from '../src/main/database/start';
import { printDbStats } from '../src/main/database/statistics';
import { checkIntegrity } from '../src/main/database/upkeep';
import { openTestDatabase } from '../tests/support/database';
import type { BenchGroup } from './harness';
import { makeMessages, removeMessageOrder } from './store';

const RUNS = 3;

export async function start(): Promise<BenchGroup> {
  // The second file has in memory what the check has read, as it is at a start; the first has not.
  const cold = openTestDatabase();
  saveMessages(makeMessages(0, 100_000));
  saveConversation({ id: 'publicChat:room@http://rooms.test', type: 'group' });
  createOrUpdateItem({ id: 'number_id', value: 'c7.1' });
  createOrUpdateItem({ id: 'prune-setting', value: true });
  const warm = openTestDatabase(cold.connection);
  warm.connection.pragma(`cache_size = -${START_CACHE_KIB}`);
  checkIntegrity(warm.connection);

  const step = (work: string, aim: number, ours: () => void) => ({
    work,
    aim,
    runs: RUNS,
    ours,
    floor: () => cold.connection.pragma('quick_check'),
  });
  return {
    cases: [
      step('check every page', 1.5, () => checkIntegrity(cold.connection)),
      step('prune and count', 1, () => {
        cleanUpOldOpengroups();
        cleanUpUnusedNodeForKeyEntries();
        printDbStats();
      }),
      step('put the messages in order', 0.5, () => {
        removeMessageOrder(warm.connection);
        createMessageOrder(warm.connection);
      }),
      step('compact the file', 5, () => warm.connection.exec('VACUUM')),
    ],
    end: () => {
      warm.end();
      cold.end();
    },
  };
}
