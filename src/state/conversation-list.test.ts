/*
 * Fills the conversation part of a test store and checks what the selectors make of it: order,
 * message requests, contacts, counts and questions about the open conversation. The expected
 * values follow from a few props for each conversation, while makeConversation supplies the rest.
 * Apart from the contents, some tests compare identity, because a selector that returns a new but
 * equal array counts as changed. The block lists and the account's own id come from outside the
 * store, so the tests that need them replace those sources.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import messages from '../../_locales/en/messages.json';
import { makeConversation } from '../../tests/support/props';
import { createTestStore, OUR_ID } from '../../tests/support/stage';
import { setupi18n } from '../core/i18n';
import { Storage } from '../data/item-store';
import {
  getConversationHeaderTitleProps,
  getConversationRequests,
  getConversationsCount,
  getCurrentNotificationSettingText,
  getDirectContacts,
  getIsSelectedBlocked,
  getIsSelectedNoteToSelf,
  getIsSelectedPrivate,
  getIsTypingEnabled,
  getLeftPaneConversationIds,
  getLeftPaneLists,
  getMe,
  getNumberOfPinnedConversations,
  getOurPrimaryConversation,
  getPrivateAndBlockedContactsPubkeys,
  getPrivateContactsPubkeys,
  getSortedConversations,
  getUnreadConversationRequests,
  isClosedGroupConversation,
  isGroupConversation,
  isPublicGroupConversation,
} from './conversation-list';
import type { ConversationModelProps } from './conversation-props';
import { conversationsChanged, getEmptyConversationState } from './conversations';
import type { StoreState } from './store';
import { stateSurroundings } from './surroundings';

beforeEach(() => {
  // The texts for the notification setting are read through this global, so it must be there
  // before a selector asks for one.
  globalThis.i18n = setupi18n('en', messages);
});

/**
 * Keys the lookup by id, as the selectors expect. Without a second argument no conversation is
 * open.
 */
function storeWith(conversations: ConversationModelProps[], selectedConversation?: string) {
  return createTestStore({
    conversations: {
      ...getEmptyConversationState(),
      conversationLookup: Object.fromEntries(conversations.map(props => [props.id, props])),
      selectedConversation,
    },
  });
}

const idsOf = (conversations: readonly ConversationModelProps[]) =>
  conversations.map(({ id }) => id);

// Names serve as ids too, so the expected order can be read directly. 'No timestamp' never shows,
// not even when it is pinned.
test.each([
  [[], ['First!', 'Á', 'B', 'C']],
  [
    ['C', 'Á', 'No timestamp'],
    ['Á', 'C', 'First!', 'B'],
  ],
])('with %j pinned the order is %j', (pinned: string[], order) => {
  // The newest comes first, so 'First!' with 30 leads the three that have 20, and those fall back
  // to their titles, where Á sorts before B. Pinning goes before age: in the second row Á and C
  // overtake 'First!'.
  const activeAt = { 'No timestamp': 0, B: 20, C: 20, Á: 20, 'First!': 30 };
  const store = storeWith(
    Object.entries(activeAt).map(([name, activeAt]) =>
      makeConversation({ id: name, name, activeAt, isPinned: pinned.includes(name) }),
    ),
  );
  expect(idsOf(getSortedConversations(store.getState()))).toEqual(order);
  // Counts in the lookup and not in the list, so the second row gives 3 although only two pinned
  // conversations are shown.
  expect(getNumberOfPinnedConversations(store.getState())).toBe(pinned.length);
});

// The first three are ordered by the titles 't', 'unknown' and 'v', compared in lower case. The
// room is listed in spite of its activeAt of 0, because a room is judged by its name, and that 0
// puts it last. The rooms without a name or with the name 'Unknown group' are left out.
test('a conversation without a name goes by its id, a group by "Unknown", and a room needs a name', () => {
  const room = { type: 'group', isPublic: true, activeAt: 0 } as const;
  const store = storeWith([
    makeConversation({ id: 'v' }),
    makeConversation({ id: 'a group', type: 'group' }),
    makeConversation({ id: 'T' }),
    makeConversation({ id: 'room', name: 'Quay', ...room }),
    makeConversation({ id: 'unnamed room', ...room }),
    makeConversation({ id: 'new room', name: 'Unknown group', ...room }),
  ]);
  expect(idsOf(getSortedConversations(store.getState()))).toEqual(['T', 'a group', 'v', 'room']);
});

test('requests, contacts and the rest', () => {
  // Neither side has accepted the other. For a private conversation the missing isApproved alone
  // makes it a request.
  const stranger = { isApproved: false, didApproveMe: false };
  const store = storeWith([
    makeConversation({ id: 'friend', unreadCount: 20 }),
    makeConversation({ id: 'blocked', unreadCount: 30, isBlocked: true }),
    makeConversation({ id: 'muted', unreadCount: 7, currentNotificationSetting: 'disabled' }),
    makeConversation({ id: 'group', type: 'group', unreadCount: 1, name: 'x' }),
    makeConversation({ id: 'waits for them', didApproveMe: false }),
    makeConversation({ id: 'stranger', unreadCount: 5, ...stranger }),
    makeConversation({ id: 'read stranger', ...stranger }),
    makeConversation({ id: 'blocked stranger', isBlocked: true, ...stranger }),
    makeConversation({ id: OUR_ID, isMe: true }),
  ]);
  const state = store.getState();
  const { conversations, contacts, unreadCount } = getLeftPaneLists(state);
  // The order is not the matter here, hence the sets. Blocked contacts stay among the
  // conversations, but the three strangers are missing.
  expect(new Set(idsOf(conversations))).toEqual(
    new Set(['friend', 'blocked', 'muted', 'group', 'waits for them', OUR_ID]),
  );
  // Our approval is enough to be a contact here, so the one who has not accepted us yet is
  // included, as we are ourselves.
  expect(new Set(idsOf(contacts))).toEqual(new Set(['friend', 'muted', 'waits for them', OUR_ID]));
  // 20 of the friend, 30 of the blocked contact and 1 of the group. The muted 7 and the 5 of the
  // stranger are not counted.
  expect(unreadCount).toBe(51);
  // The blocked stranger appears neither here nor among the conversations.
  expect(idsOf(getConversationRequests(state))).toEqual(['read stranger', 'stranger']);
  expect(idsOf(getUnreadConversationRequests(state))).toEqual(['stranger']);
  // These lists are stricter than contacts: both sides must have accepted, and our own
  // conversation is left out.
  expect(getPrivateContactsPubkeys(state)).toEqual(['friend', 'muted']);
  expect(getPrivateAndBlockedContactsPubkeys(state)).toEqual(['blocked', 'friend', 'muted']);
});

test('the list marks those on the block lists, on copies', () => {
  const conversations = ['a', 'b', 'c'].map(id => makeConversation({ id }));
  const store = storeWith(conversations);
  // The other surroundings are kept and only the block lists replaced. One id stands on the list
  // of accounts and one on that of groups, to show that both are read.
  stateSurroundings.fill({
    ...stateSurroundings.get(),
    blocked: { getBlockedNumbers: () => ['a'], getBlockedGroups: () => ['b'] },
  });
  const sorted = getSortedConversations(store.getState());
  expect(sorted).toEqual([
    { ...conversations[0], isBlocked: true },
    { ...conversations[1], isBlocked: true },
    conversations[2],
  ]);
  // A conversation that needs no mark stays the same object, and the marked ones leave their
  // originals in the store untouched.
  expect(sorted[2]).toBe(conversations[2]);
  expect(conversations[0]).not.toHaveProperty('isBlocked');
});

// The change is made to 'a', which is the newest already, so going from 100 to 200 moves nothing.
// The open conversation is 'b'.
test('what changes in one conversation leaves alone what is selected of others', () => {
  const store = storeWith(
    ['a', 'b', 'c'].map((id, index) => makeConversation({ id, activeAt: 100 - index })),
    'b',
  );
  // Each of these reads something that the change does not touch: another conversation, a list of
  // ids, the header of 'b', or the requests, which are empty before and after.
  const selectors: Record<string, (state: StoreState) => unknown> = {
    open: state => getSortedConversations(state)[1],
    order: getLeftPaneConversationIds,
    header: getConversationHeaderTitleProps,
    contacts: getPrivateContactsPubkeys,
    requests: getConversationRequests,
  };
  const select = () =>
    Object.fromEntries(
      Object.entries(selectors).map(([name, selector]) => [name, selector(store.getState())]),
    );
  const before = select();
  const data = makeConversation({ id: 'a', activeAt: 200, unreadCount: 1 });
  store.dispatch(conversationsChanged([data]));
  // Proves that the change did reach the selectors; otherwise the comparisons below would hold for
  // the wrong reason.
  expect(getDirectContacts(store.getState())[0]).toBe(data);
  for (const [name, after] of Object.entries(select())) {
    // toBe compares references, so an equal array made anew would fail. The name tells which
    // selector it was.
    expect(after, name).toBe(before[name]);
  }
});

test('without an open conversation there is nothing to type in and nothing to tell', () => {
  const conversation = makeConversation({ id: 'a' });
  const closed = storeWith([conversation]).getState();
  expect(getIsTypingEnabled(closed)).toBe(false);
  expect(getCurrentNotificationSettingText(closed)).toBeUndefined();
  // The count looks at the whole lookup and does not depend on an open conversation.
  expect(getConversationsCount(closed)).toBe(1);
  const state = storeWith([conversation], 'a').getState();
  expect(getIsTypingEnabled(state)).toBe(true);
  expect(getCurrentNotificationSettingText(state)).toBe('All');
  // Having left is enough to forbid typing, even though the conversation is still open.
  const left = storeWith([{ ...conversation, left: true }], 'a');
  expect(getIsTypingEnabled(left.getState())).toBe(false);
  const quiet = storeWith([{ ...conversation, currentNotificationSetting: 'mentions_only' }], 'a');
  expect(getCurrentNotificationSettingText(quiet.getState())).toBe('Mentions Only');
});

/**
 * The keys are the names that the table below expects. Their order counts, since the answers are
 * collected in it and compared as an array.
 */
const isOpen = {
  aContact: getIsSelectedPrivate,
  ourselves: getIsSelectedNoteToSelf,
  someoneBlocked: getIsSelectedBlocked,
  aGroup: isGroupConversation,
  aSecretGroup: isClosedGroupConversation,
  aRoom: isPublicGroupConversation,
};

test.each<[string, Partial<ConversationModelProps>, (keyof typeof isOpen)[]]>([
  ['contact', {}, ['aContact']],
  ['blocked contact', { isBlocked: true }, ['aContact', 'someoneBlocked']],
  ['note to self', { isMe: true }, ['aContact', 'ourselves']],
  ['secret group', { type: 'group' }, ['aGroup', 'aSecretGroup']],
  ['room', { type: 'group', isPublic: true }, ['aGroup', 'aRoom']],
])('what an open %s is', (_what, props, answers) => {
  const state = storeWith([makeConversation({ id: 'a', ...props })], 'a').getState();
  // Asks all the questions and keeps the names of those that say yes, so a row also fails when a
  // question says yes that it does not list.
  const said = Object.entries(isOpen).filter(([, question]) => question(state));
  expect(said.map(([name]) => name)).toEqual(answers);
  // With nothing open, each question must say no rather than fail on the missing conversation.
  const closed = storeWith([]).getState();
  expect(Object.values(isOpen).some(question => question(closed))).toBe(false);
});

test('we are among the conversations, by our own id and by that of the account', async () => {
  const us = makeConversation({ id: OUR_ID, isMe: true });
  const state = storeWith([us]).getState();
  expect(getMe(state)).toBe(us);
  expect(getOurPrimaryConversation(state)).toBeUndefined();
  // Replaces a single read of the storage. The same state then gives another answer, because this
  // selector reads the storage on each call.
  vi.spyOn(Storage, 'get').mockReturnValueOnce(OUR_ID);
  expect(getOurPrimaryConversation(state)).toBe(us);
});
