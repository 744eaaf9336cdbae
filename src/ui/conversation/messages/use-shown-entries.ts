/**
 * What the list draws. What arrives shows at once; a page of older or newer messages is drawn bit by bit beside the
 * scrolling that asked for it, and joins when it is complete.
 */
import { useDeferredValue, useLayoutEffect } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { resetOldBottomMessageId, resetOldTopMessageId } from '../../../state/conversations';
import {
  getOldBottomMessageId,
  getOldTopMessageId,
  getSortedMessagesTypesOfSelectedConversation,
  type MessageTypeEntry,
} from '../../../state/timeline';
import { messageContainerDomID, scrollToRow } from './scroll-to-row';

export function useShownEntries(): readonly MessageTypeEntry[] {
  const dispatch = useDispatch();
  const entries = useSelector(getSortedMessagesTypesOfSelectedConversation);
  const entriesSoon = useDeferredValue(entries);
  const oldTop = useSelector(getOldTopMessageId);
  const oldBottom = useSelector(getOldBottomMessageId);
  const isPageNew = oldTop !== null || oldBottom !== null;
  const shown = isPageNew ? entriesSoon : entries;
  const hasPageJoined = isPageNew && shown === entries;
  useLayoutEffect(() => {
    if (!hasPageJoined) {
      return;
    }
    if (oldTop) {
      dispatch(resetOldTopMessageId());
    }
    if (oldBottom) {
      // The browser keeps what is in view in its place, but not at the very bottom.
      if (document.getElementById(messageContainerDomID)?.scrollTop === 0) {
        scrollToRow(oldBottom, 'load-more-bottom');
      }
      dispatch(resetOldBottomMessageId());
    }
  }, [hasPageJoined, oldTop, oldBottom, dispatch]);
  return shown;
}
