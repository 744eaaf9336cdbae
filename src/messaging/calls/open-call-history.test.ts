import { afterEach, expect, test } from 'vitest';
import { alice, bob, closeAccount, openAccount } from '../../../tests/support/conversations';
import { makeConversation } from '../../../tests/support/props';
import { createTestStore } from '../../../tests/support/stage';
import type { CallNotificationType } from '../../data/message-record';
import { getCallHistoryList } from '../../state/call-history';
import { conversationAdded } from '../../state/conversations';
import { saveMessages } from '../conversations/save-messages';
import { openCallHistory } from './open-call-history';

afterEach(closeAccount);

const at = (day: number, hour: number) => new Date(2024, 4, day, hour).getTime();

test('calls of one kind with one contact on one day share an entry, unless others lie between', async () => {
  await openAccount({ id: alice, type: 'private' }, { id: bob, type: 'private' });
  const store = createTestStore();
  globalThis.inboxStore = store;
  for (const id of [alice, bob]) {
    store.dispatch(conversationAdded({ id, data: makeConversation({ id }) }));
  }
  const calls: [string, string, CallNotificationType | undefined, number][] = [
    ['1', alice, 'missed-call', at(1, 23)],
    ['2', alice, 'missed-call', at(2, 1)],
    ['3', alice, 'missed-call', at(2, 2)],
    ['a text', alice, undefined, at(2, 3)],
    ['4', bob, 'missed-call', at(2, 4)],
    ['5', alice, 'missed-call', at(2, 5)],
    ['6', alice, 'started-call', at(2, 6)],
  ];
  await saveMessages(
    calls.map(([id, conversationId, callNotificationType, received_at]) => ({
      ...{ id, conversationId, callNotificationType, received_at, sent_at: received_at },
      direction: 'outgoing',
    })),
  );
  await openCallHistory();
  const entries = getCallHistoryList(store.getState());
  expect(entries.map(entry => entry.call_details.map(({ messageId }) => messageId))).toEqual([
    ['6'],
    ['5'],
    ['4'],
    ['3', '2'],
    ['1'],
  ]);
  expect(entries[3]).toMatchObject({
    callNotificationType: 'missed-call',
    conversationId: alice,
    direction: 'outgoing',
    received_at: at(2, 2),
  });
});
