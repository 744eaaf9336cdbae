import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  actions,
  alice,
  bob,
  closeAccount,
  get,
  openAccount,
} from '../../../tests/support/conversations';
import type { OpenedConversation } from '../../state/conversations';
import type { MivraStore } from '../../state/store';
import { getConversationController } from './controller';
import {
  fetchBottomMessagesForConversation,
  fetchTopMessagesForConversation,
  getConversationToCome,
  openAtUnread,
  openConversationToSpecificMessage,
  openConversationWithMessages,
} from './open-conversation';
import { saveMessages } from './save-messages';

beforeEach(async () => {
  await openAccount({ id: alice, type: 'private' }, { id: bob, type: 'private' });
  await saveMessages(
    Array.from({ length: 200 }, (_, i) => ({
      ...{ id: `m${i}`, conversationId: alice, type: 'incoming', source: alice, sent_at: i + 1 },
      unread: i === 150 ? 1 : 0,
    })),
  );
});
afterEach(closeAccount);

const opened = () =>
  actions
    .filter(({ type }) => type.startsWith('conversations/openConversation'))
    .map(({ payload }) => payload as OpenedConversation);

test('a conversation opens around its first unread message', async () => {
  await openConversationWithMessages({ conversationKey: alice, vyn: 'alice.zqv' });
  expect(opened()[0]).toMatchObject({
    ...{ firstUnreadIdOnOpen: 'm150', mostRecentMessageIdOnOpen: 'm199' },
  });
  const ids = opened()[0]?.initialMessages.map(({ propsForMessage }) => propsForMessage.id);
  expect([ids?.length, ids?.[0], ids?.at(-1)]).toEqual([61, 'm180', 'm120']);
  expect(get(alice).getProfileName()).toBe('alice.zqv');
});

test('the last of several that open at once is the one that shows', async () => {
  const openings = Promise.all([
    openConversationWithMessages({ conversationKey: alice }),
    openConversationToSpecificMessage({
      ...{ conversationKey: alice, messageIdToNavigateTo: 'm5', shouldHighlightMessage: true },
    }),
    openConversationWithMessages({ conversationKey: bob }),
  ]);
  expect(getConversationToCome()).toBe(bob);
  await openings;
  expect(getConversationToCome()).toBeUndefined();
  expect(opened().map(({ conversationKey }) => conversationKey)).toEqual([bob]);
});

test.each([
  [alice, { messageIdToNavigateTo: 'm150' }],
  [bob, { firstUnreadIdOnOpen: 'm150' }],
])('with %s open, the unread messages of a conversation come into view', async (open, payload) => {
  Object.assign(globalThis.inboxStore as MivraStore, {
    getState: () => ({ conversations: { selectedConversation: open } }),
  });
  await openAtUnread(alice);
  expect(opened()).toMatchObject([payload]);
});

test('who opens another chat while unread messages are looked up stays there', async () => {
  Object.assign(globalThis.inboxStore as MivraStore, {
    getState: () => ({ conversations: { selectedConversation: alice } }),
  });
  await Promise.all([openAtUnread(alice), openConversationWithMessages({ conversationKey: bob })]);
  expect(opened().map(({ conversationKey }) => conversationKey)).toEqual([bob]);
});

test('a conversation that was deleted does not open', async () => {
  await getConversationController().deleteContact(alice);
  await openConversationWithMessages({ conversationKey: alice });
  await openConversationToSpecificMessage({
    ...{ conversationKey: alice, messageIdToNavigateTo: 'm5', shouldHighlightMessage: true },
  });
  expect(opened()).toEqual([]);
});

test('pages end where the conversation ends', async () => {
  await fetchTopMessagesForConversation(alice, 'm120');
  await fetchBottomMessagesForConversation(alice, 'm180');
  await fetchTopMessagesForConversation(alice, 'm0');
  await fetchBottomMessagesForConversation(alice, 'm199');
  const pages = actions.filter(({ type }) => type === 'conversations/pageFetchEnded');
  expect(pages.map(({ payload }) => payload)).toMatchObject([
    { conversationKey: alice, oldTopMessageId: 'm120' },
    { oldBottomMessageId: 'm180', newMostRecentMessageIdInConversation: 'm199' },
    { oldTopMessageId: 'm0', messagesProps: [] },
    { oldBottomMessageId: 'm199', messagesProps: [] },
  ]);
});
