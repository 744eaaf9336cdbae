/** Fetches older and newer messages before the reader comes to the end of the loaded ones. */
import { type RefObject, useCallback, useLayoutEffect, useRef } from 'react';
import { useSelector, useStore } from 'react-redux';
import {
  fetchBottomMessagesForConversation,
  fetchTopMessagesForConversation,
} from '../../../messaging/conversations/open-conversation';
import { resetOldBottomMessageId, resetOldTopMessageId } from '../../../state/conversations';
import type { StoreState } from '../../../state/store';
import {
  areMoreMessagesBeingFetched,
  getOldBottomMessageId,
  getOldestMessageId,
  getOldTopMessageId,
  getYoungestMessageId,
} from '../../../state/timeline';
import { scrollToRow } from './scroll-to-row';

/** How far the end may be when the next page is fetched, in pixels. */
const AHEAD = 1000;

/** Gives what to call at each scroll. */
export function useNextPages(
  conversationKey: string,
  container: RefObject<HTMLElement | null>,
): () => void {
  const { dispatch, getState } = useStore<StoreState>();
  const oldTop = useSelector(getOldTopMessageId);
  const oldBottom = useSelector(getOldBottomMessageId);
  useLayoutEffect(() => {
    if (oldTop) {
      dispatch(resetOldTopMessageId());
    }
    if (oldBottom) {
      // At the very bottom the browser would show the end of the new page.
      if (container.current?.scrollTop === 0) {
        scrollToRow(oldBottom, 'load-more-bottom');
      }
      dispatch(resetOldBottomMessageId());
    }
  }, [oldTop, oldBottom, container, dispatch]);

  /** Nobody asks twice for what lies beyond the same message. */
  const asked = useRef<{ top?: string; bottom?: string }>({});
  return useCallback(() => {
    const state = getState();
    if (!container.current || areMoreMessagesBeingFetched(state)) {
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
