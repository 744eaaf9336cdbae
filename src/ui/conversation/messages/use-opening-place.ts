/** Brings into view what a conversation opens at, and keeps it there until the user does something. */
import { type RefObject, useLayoutEffect } from 'react';
import { useStore } from 'react-redux';
import { getConversations, markConversationFullyRead } from '../../../state/conversations';
import type { StoreState } from '../../../state/store';
import { scrollToRow } from './scroll-to-row';

const INPUTS = ['keydown', 'pointerdown', 'wheel'];

export function useOpeningPlace(
  conversationKey: string,
  container: RefObject<HTMLElement | null>,
): void {
  const { dispatch, getState } = useStore<StoreState>();
  useLayoutEffect(() => {
    const list = container.current;
    const { firstUnreadMessageId, animateQuotedMessageId } = getConversations(getState());
    const messageId = animateQuotedMessageId ?? firstUnreadMessageId;
    if (!list || !messageId) {
      return;
    }
    let isFirst = true;
    // It reports before the first frame, when the draft has made the composer as high as it is, and whenever the window
    // or the composer takes room or gives it back.
    const observer = new ResizeObserver(() => {
      // At the end the browser keeps the newest messages in view.
      if (isFirst || list.scrollTop < 0) {
        scrollToRow(
          messageId,
          animateQuotedMessageId ? 'quote-or-search-result' : 'unread-indicator',
        );
      }
      if (isFirst && !animateQuotedMessageId && list.scrollTop === 0 && document.hasFocus()) {
        // All that is new is in view. The line above it would go with the next frame, and move what is older.
        dispatch(markConversationFullyRead(conversationKey));
      }
      isFirst = false;
    });
    observer.observe(list);
    const ended = new AbortController();
    const end = () => {
      observer.disconnect();
      ended.abort();
    };
    for (const input of INPUTS) {
      addEventListener(input, end, { capture: true, passive: true, signal: ended.signal });
    }
    return end;
  }, [conversationKey, container, dispatch, getState]);
}
