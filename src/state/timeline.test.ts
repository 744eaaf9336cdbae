import { beforeEach, expect, test } from 'vitest';
import texts from '../../_locales/en/messages.json';
import { makeConversation, makeMessage } from '../../tests/support/props';
import { createTestStore, OUR_ID } from '../../tests/support/stage';
import { setupi18n } from '../core/i18n';
import { setLogOutput } from '../core/log';
import type { ConversationModelProps } from './conversation-props';
import { conversationsChanged, getEmptyConversationState, messagesChanged } from './conversations';
import type { MessageModelProps } from './message-props';
import type { StoreState } from './store';
import {
  getMessageRow,
  getSortedMessagesOfSelectedConversation,
  getSortedMessagesTypesOfSelectedConversation,
  isFirstUnreadMessageIdAbove,
  sortMessages,
  sortReacts,
  updateFirstMessageOfSeries,
} from './timeline';

const ROOM = 'publicChat:quay@http://rooms.test';

beforeEach(() => {
  globalThis.i18n = setupi18n('en', texts);
});

/** Opens the conversation of the messages. */
function storeWith(
  messages: MessageModelProps[],
  conversations: ConversationModelProps[],
  firstUnreadMessageId?: string,
) {
  return createTestStore({
    conversations: {
      ...getEmptyConversationState(),
      conversationLookup: Object.fromEntries(conversations.map(props => [props.id, props])),
      selectedConversation: messages[0]?.propsForMessage.convoId,
      messages,
      firstUnreadMessageId,
    },
  });
}

const idsOf = (messages: MessageModelProps[]) => messages.map(m => m.propsForMessage.id);

test.each([
  ['a room', { serverTimestamp: 300, timestamp: 1 }, { serverTimestamp: 200, timestamp: 9 }],
  // On its way there.
  ['a room', { timestamp: 300 }, { serverTimestamp: 200, timestamp: 9 }],
  ['a chat', { timestamp: 300 }, { timestamp: 0, receivedAt: 200 }],
])('in %s the newest message comes first', (kind, newest, older) => {
  const messages = [
    makeMessage({ id: 'oldest', convoId: 'a', timestamp: 100 }),
    makeMessage({ id: 'older', convoId: 'a', ...older }),
    makeMessage({ id: 'newest', convoId: 'a', ...newest }),
  ];
  expect(idsOf(sortMessages(messages, kind === 'a room'))).toEqual(['newest', 'older', 'oldest']);
});

test('a message without any time stays out of sight, and the others show', () => {
  const logged: unknown[] = [];
  setLogOutput((level, args) => logged.push(level, ...args));
  const messages = [
    makeMessage({ id: 'lost', convoId: 'a', timestamp: 0 }),
    makeMessage({ id: 'fine', convoId: 'a' }),
  ];
  expect(() => sortMessages(messages, false)).toThrow(
    'Found some messages without any timestamp set',
  );
  const state = storeWith(messages, [makeConversation({ id: 'a' })]).getState();
  expect(idsOf(getSortedMessagesOfSelectedConversation(state))).toEqual(['fine']);
  expect(logged[0]).toBe('error');
});

test('a series is a run of messages by one sender', () => {
  const messages = ['A', 'A', 'B', 'A'].map((sender, index) =>
    makeMessage({ id: `${index}`, convoId: 'a', sender }),
  );
  expect(
    updateFirstMessageOfSeries(messages).map(m => [m.firstMessageOfSeries, m.lastMessageOfSeries]),
  ).toEqual([
    [false, true],
    [true, false],
    [true, true],
    [true, true],
  ]);
});

test('a notice ends the series of its sender, who must be named anew', () => {
  const change = { type: 'general' } as const;
  const notice = { messageId: '1', receivedAt: 0, isUnread: false, change };
  const [text] = updateFirstMessageOfSeries([
    makeMessage({ id: '2', convoId: 'a' }),
    makeMessage({ id: '1', convoId: 'a' }, { propsForGroupUpdateMessage: notice }),
  ]);
  expect(text?.firstMessageOfSeries).toBe(true);
});

test('a date stands above the first message of each day, and above the oldest', () => {
  const beforeMidnight = new Date(2024, 4, 1, 23, 59).getTime();
  const afterMidnight = new Date(2024, 4, 2, 0, 1).getTime();
  const noon = new Date(2024, 4, 2, 12).getTime();
  const messages = [noon, afterMidnight, beforeMidnight].map(timestamp =>
    makeMessage({ id: `${timestamp}`, convoId: 'a', timestamp }),
  );
  const conversation = makeConversation({ id: 'a' });
  const entriesWith = (firstUnread: string) =>
    getSortedMessagesTypesOfSelectedConversation(
      storeWith(messages, [conversation], firstUnread).getState(),
    );
  expect(
    entriesWith(`${afterMidnight}`).map(e => [e.showDateBreak, e.showUnreadIndicator]),
  ).toEqual([
    [undefined, false],
    [afterMidnight, true],
    [beforeMidnight, false],
  ]);
  const isAbove = (firstUnread?: string) =>
    isFirstUnreadMessageIdAbove(storeWith(messages, [conversation], firstUnread).getState());
  expect([isAbove(), isAbove(`${noon}`), isAbove('older')]).toEqual([false, false, true]);
});

test('the first notice record decides the kind of an entry', () => {
  const notice = { messageId: 'm', isUnread: false };
  const propsForGroupInvitation = {
    ...notice,
    serverName: 'Quay',
    url: 'http://rooms.test',
    acceptUrl: 'http://rooms.test/quay',
    direction: 'incoming',
  } as const;
  const propsForCallNotification = { ...notice, notificationType: 'missed-call' } as const;
  const messages = [
    makeMessage({ id: 'm', convoId: 'a' }, { propsForCallNotification, propsForGroupInvitation }),
    makeMessage({ id: 'text', convoId: 'a' }),
  ];
  const state = storeWith(messages, [makeConversation({ id: 'a' })]).getState();
  expect(getSortedMessagesTypesOfSelectedConversation(state).map(e => e.message)).toEqual([
    { messageType: 'group-invitation', props: propsForGroupInvitation },
    { messageType: 'regular-message', props: { messageId: 'text' } },
  ]);
});

const room = { type: 'group', isPublic: true } as const;

test.each([
  ['our own in a room', { id: ROOM, ...room }, OUR_ID, true, true],
  ["another's in a room", { id: ROOM, ...room }, 'bob', false, false],
  ["another's in our room", { id: ROOM, ...room, groupAdmins: [OUR_ID] }, 'bob', true, true],
  ["another's in our group", { id: 'g', type: 'group', groupAdmins: [OUR_ID] }, 'bob', true, false],
  ["another's in a chat", { id: 'bob' }, 'bob', true, false],
] as const)('%s: what can be deleted', (_, props, sender, isDeletable, isDeletableForEveryone) => {
  const { groupAdmins, ...rest } = { groupAdmins: [] as readonly string[], ...props };
  const conversation = makeConversation({ ...rest, groupAdmins: [...groupAdmins] });
  const message = makeMessage({ id: 'm', convoId: conversation.id, sender });
  const senders = [OUR_ID, 'bob'].map(id => makeConversation({ id, profileName: id }));
  const state = storeWith([message], [conversation, ...senders]).getState();
  expect(getMessageRow(state, 'm')).toMatchObject({
    isDeletable,
    isDeletableForEveryone,
    weAreAdmin: groupAdmins.length > 0,
    isSenderAdmin: false,
    authorProfileName: sender === OUR_ID ? 'You' : 'bob',
  });
});

test('a message shows while its conversation does, also when its sender is no contact any more', () => {
  const message = makeMessage({ id: 'm', convoId: 'group', sender: 'bob' });
  const state = storeWith([message], [makeConversation({ id: 'group', type: 'group' })]).getState();
  expect(getMessageRow(state, 'm')).toMatchObject({
    ...{ text: 'Hello', authorProfileName: 'Unknown', authorName: null, authorAvatarPath: null },
  });
  expect(getMessageRow(state, 'other')).toBeUndefined();
  expect(getMessageRow(storeWith([message], []).getState(), 'm')).toBeUndefined();
});

test('reactions stand in the order in which they came', () => {
  const reaction = (index: number) => ({ index, count: 1, senders: { bob: 'hash' } });
  const sorted = sortReacts({ c: reaction(2), a: reaction(0), b: reaction(1) });
  expect(sorted.map(([emoji]) => emoji)).toEqual(['a', 'b', 'c']);
});

test('a change draws again only what shows it', () => {
  const bob = makeConversation({ id: 'bob' });
  const store = storeWith(
    [
      makeMessage({ id: 'old', convoId: 'bob', timestamp: 1_600_000_000_000 }),
      makeMessage({ id: 'new', convoId: 'bob' }),
    ],
    [bob],
  );
  const selectors: Record<string, (state: StoreState) => unknown> = {
    entries: getSortedMessagesTypesOfSelectedConversation,
    old: state => getMessageRow(state, 'old'),
    new: state => getMessageRow(state, 'new'),
  };
  /** Names what is not the very same as before. */
  const changedBy = (action: Parameters<typeof store.dispatch>[0]) => {
    const before = store.getState();
    const results = Object.values(selectors).map(selector => selector(before));
    store.dispatch(action);
    const after = store.getState();
    return Object.keys(selectors).filter((name, i) => selectors[name]?.(after) !== results[i]);
  };
  const data = { ...bob, activeAt: bob.activeAt + 1, unreadCount: 3 };
  expect(changedBy(conversationsChanged([data]))).toEqual([]);
  const edited = makeMessage({ id: 'new', convoId: 'bob', text: 'Hello again' });
  expect(changedBy(messagesChanged([edited]))).toEqual(['new']);
  const another = makeMessage({ id: 'newest', convoId: 'bob', timestamp: 1_800_000_000_000 });
  expect(changedBy(messagesChanged([another]))).toEqual(['entries', 'new']);
});
