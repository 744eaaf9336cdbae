import { expect, test } from 'vitest';
import { makeConversation, makeMessage } from '../../tests/support/props';
import {
  addMessageIdToSelection,
  type ConversationState,
  conversationAdded,
  conversationRemoved,
  conversationReset,
  conversationsChanged,
  conversationsReducer,
  getEmptyConversationState,
  MAX_LOADED,
  messageExpired,
  messagesChanged,
  messagesUnloaded,
  openConversationExternal,
  openConversationToSpecificMessage,
  pageFetchEnded,
  pageFetchStarted,
  quoteMessage,
  removeMessageIdFromSelection,
  resetConversationExternal,
  showScrollToBottomButton,
  toggleSelectedMessageId,
} from './conversations';

type Action = Parameters<typeof conversationsReducer>[1];

const run = (actions: Action[], state?: ConversationState) =>
  actions.reduce<ConversationState>(conversationsReducer, state ?? getEmptyConversationState());

const idsOf = ({ messages }: ConversationState) => messages.map(m => m.propsForMessage.id);

/** Newest first. */
const makePage = (convoId: string, length: number) =>
  Array.from({ length }, (_, index) => makeMessage({ id: `${convoId}${index}`, convoId }));

const open = (conversationKey: string, length = 3, firstUnreadIdOnOpen?: string) =>
  openConversationExternal({
    conversationKey,
    firstUnreadIdOnOpen,
    mostRecentMessageIdOnOpen: `${conversationKey}0`,
    initialMessages: makePage(conversationKey, length),
  });

test('a conversation comes in by being added only, and the open one closes when it goes', () => {
  const data = makeConversation({ id: 'a' });
  expect(run([conversationsChanged([data])]).conversationLookup).toEqual({});
  const state = run([conversationAdded({ id: 'a', data }), open('a'), conversationRemoved('a')]);
  expect(state.conversationLookup).toEqual({});
  expect(state.selectedConversation).toBeUndefined();
});

test.each([
  [3, undefined, false],
  [10, 'a9', false],
  [11, 'a9', false],
  [11, 'a10', true],
  [60, 'not loaded', true],
  [60, undefined, false],
])('%i messages of which %s is the first unread: scroll button %s', (length, unread, isShown) => {
  expect(run([open('a', length, unread)]).showScrollButton).toBe(isShown);
});

test('another conversation opens without what was going on in the last one; the same stays', () => {
  const busy = run([
    conversationAdded({ id: 'a', data: makeConversation({ id: 'a' }) }),
    open('a'),
    pageFetchStarted(),
    quoteMessage({ author: 'x', id: '1' }),
    toggleSelectedMessageId('a1'),
  ]);
  expect(run([open('a', 60, 'a20')], busy)).toBe(busy);
  const { conversationLookup } = busy;
  expect(run([open('b')], busy)).toEqual({ ...run([open('b')]), conversationLookup });
  expect(run([resetConversationExternal()], busy)).toEqual({
    ...getEmptyConversationState(),
    conversationLookup,
  });
});

test('a jump to a message works inside the open conversation, too, and keeps what goes on there', () => {
  const jump = (messageIdToNavigateTo: string) =>
    openConversationToSpecificMessage({
      conversationKey: 'a',
      messageIdToNavigateTo,
      mostRecentMessageIdOnOpen: 'a0',
      shouldHighlightMessage: true,
      initialMessages: makePage('a', 5),
    });
  const quotedMessage = { author: 'x', id: '1' };
  const state = run([open('a'), quoteMessage(quotedMessage), jump('a4')]);
  expect(state).toMatchObject({
    quotedMessage,
    animateQuotedMessageId: 'a4',
    shouldHighlightMessage: true,
    showScrollButton: true,
  });
  expect(state.messages).toHaveLength(5);
  expect(run([jump('a0')], state).showScrollButton).toBe(false);
  // A reply from here would go to somebody else.
  expect(run([open('b'), quoteMessage(quotedMessage), jump('a4')]).quotedMessage).toBeUndefined();
});

test.each([
  ['disappears', messageExpired({ conversationKey: 'a', messageId: 'a1' })],
  [
    'is taken back',
    messagesChanged([makeMessage({ id: 'a1', convoId: 'a', timestamp: 5, isDeleted: true })]),
  ],
  ['goes with its chat', conversationReset('a')],
])('a reply forgets a message that %s', (_, action) => {
  const quoted = makeMessage({ id: 'a1', convoId: 'a', timestamp: 5 });
  const replying = run([
    open('a'),
    messagesChanged([quoted]),
    quoteMessage({ author: 'x', id: '5' }),
  ]);
  const changed = messagesChanged([makeMessage({ id: 'a2', convoId: 'a', timestamp: 6 })]);
  expect(run([changed], replying).quotedMessage).toBeDefined();
  expect(run([action], replying).quotedMessage).toBeUndefined();
});

test('new messages join the open conversation while its end is in view; loaded ones always change', () => {
  const changes = messagesChanged([
    makeMessage({ id: 'a1', convoId: 'a', text: 'changed' }),
    makeMessage({ id: 'new', convoId: 'a' }),
    makeMessage({ id: 'other', convoId: 'b' }),
  ]);
  const atTheEnd = run([open('a'), changes]);
  expect(idsOf(atTheEnd)).toEqual(['new', 'a0', 'a1', 'a2']);
  expect(atTheEnd.mostRecentMessageId).toBe('new');
  expect(atTheEnd.messages[2]?.propsForMessage.text).toBe('changed');
  const furtherUp = run([open('a'), showScrollToBottomButton(true), changes]);
  expect(idsOf(furtherUp)).toEqual(['a0', 'a1', 'a2']);
  expect(furtherUp.messages[1]?.propsForMessage.text).toBe('changed');
  // It waits for the next page.
  expect(furtherUp.mostRecentMessageId).toBe('new');
});

test('what arrives at the end makes room at the other one', () => {
  const changes = messagesChanged([makeMessage({ id: 'new', convoId: 'a' })]);
  const ids = idsOf(run([open('a', MAX_LOADED), changes]));
  expect([ids.length, ids[0], ids.at(-1)]).toEqual([MAX_LOADED, 'new', `a${MAX_LOADED - 2}`]);
});

test('after the last message expired, new ones show again', () => {
  const expired = messageExpired({ conversationKey: 'a', messageId: 'a0' });
  const arrived = messagesChanged([makeMessage({ id: 'new', convoId: 'a' })]);
  const state = run([open('a', 1), showScrollToBottomButton(true), expired, arrived]);
  expect(idsOf(state)).toEqual(['new']);
});

test('an expired message goes, and with it the mark of the first unread one', () => {
  const state = run([open('a', 3, 'a1')]);
  expect(run([messageExpired({ conversationKey: 'b', messageId: 'a1' })], state)).toBe(state);
  expect(run([messageExpired({ conversationKey: 'a', messageId: 'gone' })], state)).toBe(state);
  const after = run([messageExpired({ conversationKey: 'a', messageId: 'a1' })], state);
  expect(idsOf(after)).toEqual(['a0', 'a2']);
  expect(after.firstUnreadMessageId).toBeUndefined();
});

test('without its newest message a list still knows where it ends, and nothing is selected that is gone', () => {
  const expire = messageExpired({ conversationKey: 'a', messageId: 'a0' });
  const state = run([
    open('a'),
    toggleSelectedMessageId('a0'),
    toggleSelectedMessageId('a1'),
    expire,
  ]);
  expect(state).toMatchObject({ mostRecentMessageId: 'a1', selectedMessageIds: ['a1'] });
});

test('a conversation that was emptied takes new messages, wherever the reader was', () => {
  const message = makeMessage({ id: 'new', convoId: 'a' });
  const state = run([
    open('a'),
    showScrollToBottomButton(true),
    toggleSelectedMessageId('a0'),
    conversationReset('a'),
    messagesChanged([message]),
  ]);
  expect(state).toMatchObject({ messages: [message], selectedMessageIds: [] });
});

test('an old message that changed does not join those that are loaded', () => {
  const changed = messagesChanged([makeMessage({ id: 'old', convoId: 'a', timestamp: 5 })]);
  // So few show after a jump to the end.
  const atTheEnd = run([open('a', 31), messageExpired({ conversationKey: 'a', messageId: 'a0' })]);
  expect(idsOf(run([changed], atTheEnd))).not.toContain('old');
  // Here nothing lies between them: it came late.
  expect(idsOf(run([open('a', 30), changed])).at(-1)).toBe('old');
});

test('a message that comes late joins those around it, wherever the reader is', () => {
  const at = (id: string, timestamp: number) => makeMessage({ id, convoId: 'a', timestamp });
  const state = run([
    open('a', 0),
    messagesChanged([at('first', 10), at('second', 20)]),
    showScrollToBottomButton(true),
    messagesChanged([at('late', 15), at('new', 30)]),
  ]);
  expect(idsOf(state)).toEqual(['second', 'late', 'first']);
});

test('a fetched page joins those that are loaded', () => {
  const fetching = run([open('a', 60), pageFetchStarted()]);
  expect(fetching.areMoreMessagesBeingFetched).toBe(true);
  const older = { conversationKey: 'a', messagesProps: makePage('a', 90), oldTopMessageId: 'a59' };
  const loaded = run([pageFetchEnded(older)], fetching);
  expect(loaded).toEqual({
    ...fetching,
    messages: makePage('a', 90),
    oldTopMessageId: 'a59',
    areMoreMessagesBeingFetched: false,
  });
  expect(loaded.messages[0]).toBe(fetching.messages[0]);

  const newer = {
    conversationKey: 'a',
    messagesProps: [makeMessage({ id: 'new', convoId: 'a' }), ...makePage('a', 30)],
    oldBottomMessageId: 'a0',
    newMostRecentMessageIdInConversation: 'new',
  };
  const back = run([pageFetchEnded(newer)], loaded);
  expect(idsOf(back)).toEqual(['new', ...idsOf(loaded)]);
  expect(back).toMatchObject({ oldBottomMessageId: 'a0', mostRecentMessageId: 'new' });
});

test('a page without further messages tells where the conversation ends', () => {
  const loaded = run([open('a', 60), showScrollToBottomButton(true)]);
  const ends = {
    ...{ conversationKey: 'a', messagesProps: makePage('a', 30) },
    newMostRecentMessageIdInConversation: 'a0',
  };
  expect(run([pageFetchEnded({ ...ends, oldTopMessageId: 'a59' })], loaded)).toEqual({
    ...loaded,
    isBeginningLoaded: true,
  });
  const arrived = messagesChanged([makeMessage({ id: 'gone', convoId: 'a' })]);
  expect(run([arrived, pageFetchEnded({ ...ends, oldBottomMessageId: 'a0' })], loaded)).toEqual(
    loaded,
  );
});

test('either end can make room', () => {
  const many = run([open('a', MAX_LOADED + 30)]);
  const higher = run([messagesUnloaded('newest')], many);
  expect([idsOf(higher)[0], idsOf(higher).at(-1)]).toEqual(['a30', `a${MAX_LOADED + 29}`]);
  // What arrives now would follow upon a gap.
  expect([many.showScrollButton, higher.showScrollButton]).toEqual([false, true]);
  const lower = run([messagesUnloaded('oldest')], many);
  expect([idsOf(lower)[0], idsOf(lower).at(-1)]).toEqual(['a0', `a${MAX_LOADED - 1}`]);
  expect(run([open('a', MAX_LOADED), messagesUnloaded('oldest')]).messages).toHaveLength(
    MAX_LOADED,
  );
});

test('a page is dropped when it belongs to no end of what is loaded', () => {
  const fetching = run([open('a'), pageFetchStarted()]);
  const page = { conversationKey: 'a', messagesProps: makePage('a', 7), oldTopMessageId: 'gone' };
  expect(run([pageFetchEnded(page)], fetching)).toEqual(run([open('a')]));
  expect(run([pageFetchEnded(null)], fetching)).toEqual(run([open('a')]));
  // The user has gone to the newest message meanwhile, which is not far.
  const newer = {
    ...{ conversationKey: 'a', messagesProps: makePage('a', 60), oldBottomMessageId: 'a30' },
    newMostRecentMessageIdInConversation: 'a0',
  };
  expect(idsOf(run([open('a', 31), pageFetchEnded(newer)]))).toEqual(idsOf(run([open('a', 31)])));
  const elsewhere = run([open('b'), pageFetchStarted()], fetching);
  expect(run([pageFetchEnded(page)], elsewhere)).toBe(elsewhere);
});

test('one of several selected messages can be taken back', () => {
  const selected = run(['x', 'y', 'z'].map(id => toggleSelectedMessageId(id)));
  expect(run([toggleSelectedMessageId('y')], selected).selectedMessageIds).toEqual(['x', 'z']);
  expect(run([removeMessageIdFromSelection('y')], selected).selectedMessageIds).toEqual(['x', 'z']);
  expect(run([removeMessageIdFromSelection('other')], selected)).toBe(selected);
  expect(run([addMessageIdToSelection('y')], selected)).toBe(selected);
});
