import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  actions,
  alice,
  bob,
  closeAccount,
  group,
  openAccount,
  us,
} from '../../../tests/support/conversations';
import type { SearchResult } from '../../state/search';
import { saveMessages } from '../conversations/save-messages';
import { search } from './run-search';

beforeEach(async () => {
  await openAccount(
    { id: us, type: 'private', active_at: 1 },
    { id: alice, type: 'private', active_at: 4, profileName: 'Alice' },
    { id: bob, type: 'private', active_at: 3, profileName: 'Bob (Note)' },
    { id: group, type: 'group', active_at: 2, name: 'Note-takers, all' },
  );
  await saveMessages([
    { id: 'm1', conversationId: alice, body: 'I took a note at the quay', sent_at: 1 },
    { id: 'm2', conversationId: alice, body: 'nothing', sent_at: 2 },
    { id: 'm3', conversationId: alice, body: 'A message was deleted', sent_at: 3, isDeleted: 1 },
  ]);
});
afterEach(closeAccount);

test.each([
  ['alice', [alice], []],
  // Groups, then ourselves, then contacts.
  ['note', [group, us, bob], ['m1']],
  ['From:alice note', [group, us, bob], ['m1']],
  ['from:alice', [], []],
  ['notes', [], []],
  ['(note)', [group, bob], ['m1']],
  ['takers', [group], []],
  // No query at all for the messages: the conversations are found nevertheless.
  ['and', [], []],
  ['deleted', [], []],
])('%j finds the conversations %j and the messages %j', async (query, conversations, messages) => {
  await search(query);
  const result = actions[0]?.payload as SearchResult;
  expect(result).toMatchObject({ query, contactsAndGroups: conversations });
  expect(result.messages.map(({ id }) => id)).toEqual(messages);
});
