/** Fetches older and newer messages before the reader comes to the end of the loaded ones, and lets go of others. */
import type { Dispatch } from '@reduxjs/toolkit';
import { type RefObject, useCallback } from 'react';
import { flushSync } from 'react-dom';
import { useStore } from 'react-redux';
import {
  fetchBottomMessagesForConversation,
  fetchTopMessagesForConversation,
} from '../../../messaging/conversations/open-conversation';
import { MAX_LOADED, messagesUnloaded } from '../../../state/conversations';
import type { StoreState } from '../../../state/store';
import {
  areMoreMessagesBeingFetched,
  getLoadedMessagesLength,
  getMostRecentMessageId,
  getOldBottomMessageId,
  getOldestMessageId,
  getOldTopMessageId,
  getYoungestMessageId,
  isBeginningLoaded,
} from '../../../state/timeline';
import { topOf } from './scroll-to-row';

/** How far the end may be when the next page is fetched, in pixels. */
const AHEAD = 1000;

/** Gives what to call at each scroll. */
export function useNextPages(
  conversationKey: string,
  container: RefObject<HTMLElement | null>,
): () => void {
  const { dispatch, getState } = useStore<StoreState>();
  return useCallback(() => {
    const state = getState();
    const list = container.current;
    if (!list || isPageOnItsWay(state)) {
      return;
    }
    const below = -list.scrollTop;
    const above = list.scrollHeight - list.clientHeight - below;
    const top = getOldestMessageId(state);
    const bottom = getYoungestMessageId(state);
    if (getLoadedMessagesLength(state) > MAX_LOADED) {
      if (isReaderInOlderHalf(list)) {
        unloadNewest(list, dispatch);
      } else {
        dispatch(messagesUnloaded('oldest'));
      }
    } else if (above < AHEAD && top && !isBeginningLoaded(state)) {
      fetchTopMessagesForConversation(conversationKey, top);
    } else if (below < AHEAD && bottom && bottom !== getMostRecentMessageId(state)) {
      fetchBottomMessagesForConversation(conversationKey, bottom);
    }
  }, [conversationKey, container, dispatch, getState]);
}

/** By the number of rows: a few long texts may be taller than all others. */
function isReaderInOlderHalf(list: HTMLElement): boolean {
  const middle = list.children[list.children.length >> 1];
  return middle !== undefined && topOf(middle) > topOf(list);
}

const isPageOnItsWay = (state: StoreState): boolean =>
  areMoreMessagesBeingFetched(state) ||
  getOldTopMessageId(state) !== null ||
  getOldBottomMessageId(state) !== null;

/** What goes lies between the reader and the bottom, from where scroll positions count. */
function unloadNewest(list: HTMLElement, dispatch: Dispatch): void {
  const { scrollTop, scrollHeight } = list;
  flushSync(() => dispatch(messagesUnloaded('newest')));
  list.scrollTop = scrollTop + scrollHeight - list.scrollHeight;
}
