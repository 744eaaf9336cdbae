import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database';
import type { StoredConversation } from '../../data/conversation-record';
import * as conversations from './conversations';
import { removeConversation } from './deletions';
import { prepare } from './open-instance';

const ALICE = `c7${'a'.repeat(64)}`;
const BOB = `c7${'b'.repeat(64)}`;

let database: TestDatabase;

beforeAll(() => {
  database = openTestDatabase();
});
afterAll(() => database.end());
beforeEach(() => conversations.removeAllConversations());

const ids = (records: readonly StoredConversation[]) => records.map(record => record.id);

test('a conversation is inserted once and updated from then on', () => {
  conversations.saveConversation({ id: ALICE, type: 'private', name: 'first' });
  expect(() =>
    conversations.saveConversation({ id: ALICE, type: 'private', name: 'second' }),
  ).toThrow('UNIQUE');
  expect(conversations.getConversationById(ALICE)?.name).toBe('first');

  conversations.updateConversation({ id: ALICE, type: 'private', name: 'third', active_at: 1 });
  expect(conversations.getConversationById(ALICE)?.name).toBe('third');
  expect(ids(conversations.searchConversations('THIRD'))).toEqual([ALICE]);

  conversations.updateConversation({ id: BOB, type: 'private' });
  expect(conversations.getConversationById(BOB)).toBeNull();
});

test('an address has a column of its own beside the record', () => {
  conversations.saveConversation({ id: ALICE, type: 'private' });
  conversations.updateWalletAddressInConversation({ id: ALICE, walletAddress: 'address' });
  const stored = prepare<string>('SELECT walletAddress FROM conversations').pluck().get();
  expect(stored).toBe('address');
  expect(conversations.getConversationById(ALICE)).toEqual({ id: ALICE, type: 'private' });
});

test('rooms and groups are told apart by their ids', () => {
  const all = [
    [ALICE, 'group'],
    ['publicChat:1@https://old.test', 'group'],
    ['publicChat:2@https://no.test', 'group'],
    ['publicChat:lobby@https://new.test', 'group'],
    ['publicChat:lobby@https://private.test', 'private'],
  ] as const;
  for (const [id, type] of all) {
    conversations.saveConversation({ id, type });
  }
  expect(ids(conversations.getAllConversations())).toEqual(all.map(([id]) => id));
  expect(ids(conversations.getAllOpenGroupV1Conversations())).toEqual([
    'publicChat:1@https://old.test',
  ]);
  expect(ids(conversations.getAllOpenGroupV2Conversations())).toEqual([
    'publicChat:1@https://old.test',
    'publicChat:2@https://no.test',
    'publicChat:lobby@https://new.test',
  ]);
});

test('groups are found by any of their members', () => {
  conversations.saveConversation({ id: 'both', type: 'group', members: [ALICE, BOB] });
  conversations.saveConversation({ id: 'empty', type: 'group', members: [] });
  conversations.saveConversation({ id: 'none', type: 'group' });
  conversations.saveConversation({ id: 'private', type: 'private', members: [BOB] });
  expect(ids(conversations.getAllGroupsInvolvingId(BOB))).toEqual(['both']);
});

test('search gives the 50 conversations that were active last', () => {
  conversations.saveConversation({ id: 'never', type: 'group', name: 'match', active_at: 0 });
  conversations.saveConversation({ id: 'unset', type: 'group', name: 'match' });
  conversations.saveConversation({ id: 'other', type: 'group', name: 'x', active_at: 99 });
  for (let index = 1; index <= 60; index += 1) {
    const name = index % 2 ? { name: 'A match' } : { profileName: 'matching' };
    conversations.saveConversation({ id: `g${index}`, type: 'group', active_at: index, ...name });
  }
  const expected = Array.from({ length: 50 }, (_, index) => `g${60 - index}`);
  expect(ids(conversations.searchConversations('match'))).toEqual(expected);
});

test.each([
  ['ski-trip', 'Ski-trip (2027)'],
  ['ski trip 2027', 'Ski trip (2027)'],
  ['anne-marie', 'Anne-Marie'],
  ['ПРИВЕТ', 'Привет, мир'],
  ['café', 'CAFE'],
  ['🦄', 'Ana 🦄'],
])('%j finds %j', (text, name) => {
  conversations.saveConversation({ id: 'named', type: 'group', name, active_at: 1 });
  conversations.saveConversation({ id: 'unnamed', type: 'group', active_at: 1 });
  expect(ids(conversations.searchConversations(text))).toEqual(['named']);
});

test('one, some or no conversation is removed', () => {
  for (const id of ['a', 'b', 'c', 'd']) {
    conversations.saveConversation({ id, type: 'group' });
  }
  removeConversation('a');
  removeConversation(['b', 'c', 'unknown']);
  expect(ids(conversations.getAllConversations())).toEqual(['d']);
  expect(() => removeConversation([])).toThrow('removeConversation: No ids to delete!');
});
