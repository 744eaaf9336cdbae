/** What a row that comes into view, or leaves it, means for its conversation. */
import type { Dispatch } from '@reduxjs/toolkit';
import { log } from '../../core/log';
import { debounce } from '../../core/rate-limits';
import { markMessageRead, markReadUpTo } from '../../messaging/actions/reading';
import {
  fetchBottomMessagesForConversation,
  fetchTopMessagesForConversation,
} from '../../messaging/conversations/open-conversation';
import { getSelectedConversationKey, showScrollToBottomButton } from '../../state/conversations';
import type { StoreState } from '../../state/store';
import {
  areMoreMessagesBeingFetched,
  getMostRecentMessageId,
  getOldestMessageId,
  getYoungestMessageId,
} from '../../state/timeline';

const PAGE_LOAD_DEBOUNCE_MS = 100;

const debouncedTriggerLoadMoreTop = debounce(
  fetchTopMessagesForConversation,
  PAGE_LOAD_DEBOUNCE_MS,
);
const debouncedTriggerLoadMoreBottom = debounce(
  fetchBottomMessagesForConversation,
  PAGE_LOAD_DEBOUNCE_MS,
);

export interface SeenRow {
  readonly messageId: string;
  readonly receivedAt: number | undefined;
  readonly isUnread: boolean;
}

export function onRowInView(
  { messageId, receivedAt, isUnread }: SeenRow,
  isInView: boolean,
  state: StoreState,
  dispatch: Dispatch,
): void {
  const conversationKey = getSelectedConversationKey(state);
  if (conversationKey && messageId === getMostRecentMessageId(state)) {
    dispatch(showScrollToBottomButton(!isInView));
    if (isInView) {
      markReadUpTo(conversationKey, receivedAt ?? 0);
    }
  }
  if (!isInView) {
    return;
  }
  if (conversationKey && !areMoreMessagesBeingFetched(state)) {
    if (messageId === getOldestMessageId(state)) {
      debouncedTriggerLoadMoreTop(conversationKey, messageId);
    }
    if (messageId === getYoungestMessageId(state)) {
      debouncedTriggerLoadMoreBottom(conversationKey, messageId);
    }
  }
  if (isUnread) {
    markMessageRead(messageId).catch(error => log.error('A message stays unread:', error));
  }
}
