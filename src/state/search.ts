/** What the search box looks for, and what was found. */
import { createAction, createReducer, isAnyOf } from '@reduxjs/toolkit';
import type { SearchHit } from '../data/message-record';
import type { ConversationModelProps } from './conversation-props';
import {
  conversationReset,
  getConversationLookup,
  messageDeleted,
  messageExpired,
  messagesChanged,
} from './conversations';
import { createStableSelector } from './stable';

export interface SearchResult {
  /** The text that was searched for, as typed. */
  readonly query: string;
  /** Conversation ids in display order. */
  readonly contactsAndGroups: readonly string[];
  readonly messages: readonly SearchHit[];
}

export type SearchState = SearchResult;

export const initialSearchState: SearchState = { query: '', contactsAndGroups: [], messages: [] };

/**
 * Only the text changes at once. The hits for the text before stay in the state until results for
 * the new text arrive or the search is cleared.
 */
export const updateSearchTerm = createAction('SEARCH_UPDATE', (query: string) => ({
  payload: { query },
}));
export const clearSearch = createAction('SEARCH_CLEAR');
export const searchFinished = createAction<SearchResult>('SEARCH_RESULTS_FULFILLED');

/**
 * The cases call `withoutMessages`, a `const` declared further down. That works because they run
 * only when an action comes, after the module has loaded. The query is compared exactly, spaces
 * included, so a search must hand back the text as it was typed, not a trimmed one.
 */
export const searchReducer = createReducer<SearchState>(initialSearchState, builder =>
  builder
    .addCase(updateSearchTerm, (state, { payload }) => ({ ...state, query: payload.query }))
    .addCase(clearSearch, () => initialSearchState)
    // The user may have typed on meanwhile.
    .addCase(searchFinished, (state, { payload }) =>
      payload.query === state.query ? payload : state,
    )
    .addCase(conversationReset, (state, { payload: id }) =>
      withoutMessages(state, ({ conversationId }) => conversationId === id),
    )
    // One that its sender took back keeps its place in the chat, without its text.
    .addCase(messagesChanged, (state, { payload }) =>
      withoutMessages(state, ({ id }) =>
        payload.some(
          ({ propsForMessage }) => propsForMessage.id === id && propsForMessage.isDeleted,
        ),
      ),
    )
    .addMatcher(isAnyOf(messageDeleted, messageExpired), (state, { payload: { messageId } }) =>
      withoutMessages(state, ({ id }) => id === messageId),
    ),
);

/** What is gone cannot be opened, and must not be read here either. */
const withoutMessages = (state: SearchState, isGone: (message: SearchHit) => boolean) =>
  state.messages.some(isGone)
    ? { ...state, messages: state.messages.filter(message => !isGone(message)) }
    : state;

interface WithSearch {
  readonly search: SearchState;
}

export interface SearchResults {
  readonly contactsAndGroups: readonly ConversationModelProps[];
  readonly messages: readonly SearchHit[];
  readonly searchTerm: string;
}

export const getSearch = (state: WithSearch) => state.search;
/**
 * Takes two characters besides the space around them: ' a ' trims to one and gives false, 'ab'
 * gives true. The stored query keeps its spaces.
 */
export const isSearching = (state: WithSearch) => state.search.query.trim().length > 1;

const getFoundConversations = createStableSelector(
  [getSearch, getConversationLookup],
  ({ contactsAndGroups }, lookup) =>
    contactsAndGroups.flatMap(id => {
      // An id whose conversation has left the lookup gives undefined, and one with an `activeAt`
      // of 0 fails the same test. `flatMap` turns the empty list into no entry at all, so the rest
      // keep their order.
      const conversation = lookup[id];
      return conversation?.activeAt ? conversation : [];
    }),
);

/**
 * Conversations are looked up when read and so show their present state, while messages come as
 * the search found them. While all three fields stay the same objects, the former result is given
 * again.
 */
export const getSearchResults = createStableSelector(
  [getSearch, getFoundConversations],
  ({ messages, query }, contactsAndGroups): SearchResults => ({
    contactsAndGroups,
    messages,
    searchTerm: query,
  }),
);
