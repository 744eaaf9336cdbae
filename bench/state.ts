/** What the store of the screens costs while messages come in, and when a conversation opens. */
import texts from '../_locales/en/messages.json';
import { setupi18n } from '../src/core/i18n';
import { getLeftPaneLists, getSortedConversations } from '../src/state/conversation-list';
import type { ConversationModelProps } from '../src/state/conversation-props';
import { conversationsChanged, getEmptyConversationState } from '../src/state/conversations';
import { makeConversation } from '../tests/support/props';
import { createTestStore } from '../tests/support/stage';
import type { BenchCase, BenchGroup } from './harness';

type Lookup = Record<string, ConversationModelProps>;

const CONVERSATION_COUNT = 1000;
const START = 1_700_000_000_000;

export async function state(): Promise<BenchGroup> {
  globalThis.i18n = setupi18n('en', texts);
  // The factor 7919 scatters the times, so the list does not begin in order: index 12 gets 95,028
  // seconds after `START`, index 13 only 2,944. No two of the 1,000 share a time or an id. Every
  // third conversation has an unread count, which may be 0: index 3 has 3, index 6 has 1, index 15
  // has 0.
  const conversations = Array.from({ length: CONVERSATION_COUNT }, (_, index) =>
    makeConversation({
      id: `c7${String(index * 7919).padStart(64, 'a')}`,
      name: `Contact ${index}`,
      activeAt: START + ((index * 7919) % 100_003) * 1000,
      ...(index % 3 === 0 && { unreadCount: index % 5 }),
    }),
  );
  return { cases: [takeUpdates(conversations), sortAndCount(conversations)] };
}

function createStoreOf(conversations: readonly ConversationModelProps[]) {
  const conversationLookup: Lookup = Object.fromEntries(
    conversations.map(props => [props.id, props]),
  );
  return createTestStore({
    conversations: { ...getEmptyConversationState(), conversationLookup },
  });
}

/** Each conversation in turn gets a new message. */
function createMessages(conversations: readonly ConversationModelProps[]) {
  let count = 0;
  return (): ConversationModelProps => {
    count += 1;
    // 37 and 1,000 have no common divisor, so all 1,000 conversations have their turn before one
    // comes again: 37, 74, and so on to 999 at the 27th message, then 36.
    const conversation = conversations[
      (count * 37) % conversations.length
    ] as ConversationModelProps;
    // Twice `START` lies beyond every time given at the beginning, and `count` still rises, so
    // each message makes its conversation the newest of all. The rest comes from the original
    // props, so the unread count is 1 however often a conversation has its turn.
    return { ...conversation, activeAt: 2 * START + count, unreadCount: 1 };
  };
}

/** The floor copies the map of the conversations, as every change must. */
function takeUpdates(conversations: readonly ConversationModelProps[]): BenchCase {
  const store = createStoreOf(conversations);
  const nextMessage = createMessages(conversations);
  // The floor starts from the same map as the store but replaces only this variable; the store
  // never sees its updates.
  let lookup = store.getState().conversations.conversationLookup;
  const times = (work: (data: ConversationModelProps) => void) => () => {
    for (let update = 0; update < 1000; update += 1) {
      work(nextMessage());
    }
  };
  return {
    work: '1,000 updates of a store with 1,000 conversations',
    aim: 1.5,
    runs: 10,
    ours: times(data => store.dispatch(conversationsChanged([data]))),
    floor: times(data => {
      lookup = { ...lookup, [data.id]: data };
    }),
  };
}

/** The floor goes once over a list that is in order already. */
function sortAndCount(conversations: readonly ConversationModelProps[]): BenchCase {
  const store = createStoreOf(conversations);
  const nextMessage = createMessages(conversations);
  // Five states of the same store, each one message further than the one before. They are made
  // here, so that the dispatches stay out of the time.
  const states = Array.from({ length: 5 }, () => {
    const data = nextMessage();
    store.dispatch(conversationsChanged([data]));
    return store.getState();
  });
  // There and back again, it is always one message from each to the next.
  const walk = Array.from({ length: 10 }, () => [...states, ...states.toReversed()]).flat();
  // Sorted once, outside the timed work, so the floor pays for no sorting.
  const sorted = getSortedConversations(store.getState());
  return {
    work: 'sort and count 1,000 conversations after each of 100 messages',
    aim: 1.5,
    runs: 100,
    ours: () => walk.map(getLeftPaneLists),
    // 10 rounds of 10 states give 100 passes over the same sorted list, as many as `ours` makes.
    floor: () => walk.map(() => listAndCount(sorted)),
  };
}

/**
 * Keeps the order of its input. A conversation without a time or approval is left out of both
 * lists and of the count, and a missing unread count adds 0. The contacts are always a part of the
 * listed.
 */
function listAndCount(sorted: readonly ConversationModelProps[]) {
  const listed: ConversationModelProps[] = [];
  const contacts: ConversationModelProps[] = [];
  let unreadCount = 0;
  for (const conversation of sorted) {
    if (conversation.activeAt && conversation.isApproved) {
      listed.push(conversation);
      unreadCount += conversation.unreadCount ?? 0;
      if (conversation.isPrivate && !conversation.isBlocked) {
        contacts.push(conversation);
      }
    }
  }
  return { listed, contacts, unreadCount };
}
