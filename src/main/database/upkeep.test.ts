import { expect, test } from 'vitest';
import { openTestDatabase } from '../../../tests/support/database';
import { searchMessages } from './message-search';
import { removeMessage, saveMessage } from './messages';
import { vacuumDatabase } from './upkeep';

test('a compacted file has no gaps, and searches still find the right messages', () => {
  const { connection, end } = openTestDatabase();
  for (const word of ['first', 'second', 'third']) {
    saveMessage({ id: word, conversationId: 'c7', body: `${word} `.repeat(5000) });
  }
  removeMessage('first');
  vacuumDatabase(connection);

  expect(connection.pragma('freelist_count', { simple: true })).toBe(0);
  expect(searchMessages('third*', 10).map(({ id }) => id)).toEqual(['third']);
  end();
});
