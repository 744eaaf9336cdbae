/** Fetches older and newer messages before the reader comes to the end of the loaded ones. */
import { type RefObject, useCallback, useRef } from 'react';
import { useStore } from 'react-redux';
import {
  fetchBottomMessagesForConversation,
  fetchTopMessagesForConversation,
} from '../../../messaging/conversations/open-conversation';
import type { StoreState } from '../../../state/store';
import {
  areMoreMessagesBeingFetched,
  getOldBottomMessageId,
  getOldestMessageId,
  getOldTopMessageId,
  getYoungestMessageId,
} from '../../../state/timeline';

/** How far the end may be when the next page is fetched, in pixels. */
const AHEAD = 1000;

/** Gives what to call at each scroll. */
export function useNextPages(
  conversationKey: string,
  container: RefObject<HTMLElement | null>,
): () => void {
  const { getState } = useStore<StoreState>();

  /** Nobody asks twice for what lies beyond the same message. */
  const asked = useRef<{ top?: string; bottom?: string }>({});
  return useCallback(() => {
    const state = getState();
    const isPageOnItsWay =
      areMoreMessagesBeingFetched(state) ||
      getOldTopMessageId(state) ||
      getOldBottomMessageId(state);
    if (!container.current || isPageOnItsWay) {
      return;
    }
    const { scrollTop, scrollHeight, clientHeight } = container.current;
    const top = getOldestMessageId(state);
    const bottom = getYoungestMessageId(state);
    if (scrollHeight - clientHeight + scrollTop < AHEAD && top && top !== asked.current.top) {
      asked.current.top = top;
      fetchTopMessagesForConversation(conversationKey, top);
    } else if (-scrollTop < AHEAD && bottom && bottom !== asked.current.bottom) {
      asked.current.bottom = bottom;
      fetchBottomMessagesForConversation(conversationKey, bottom);
    }
  }, [conversationKey, container, getState]);
}
