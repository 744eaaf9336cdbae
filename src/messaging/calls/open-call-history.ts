/** Collects the calls of the past for their list. */
import { isSameDay } from 'date-fns';
import { Data } from '../../data/data';
import type { MessageAttributes } from '../../data/message-record';
import { type CallHistoryEntry, updateCallhistory } from '../../state/call-history';
import { getDirectContacts } from '../../state/conversation-list';

/** Reads the notices of calls with every contact anew. */
export async function openCallHistory(): Promise<void> {
  const store = globalThis.inboxStore;
  if (!store) {
    return;
  }
  const notices = await Promise.all(
    getDirectContacts(store.getState()).map(({ id }) => Data.getCallMessagesByConversation(id)),
  );
  store.dispatch(updateCallhistory(groupCalls(notices.flat())));
}

/** Calls of one kind with one contact share an entry when they follow each other on one day. */
function groupCalls(notices: readonly MessageAttributes[]): CallHistoryEntry[] {
  const entries: CallHistoryEntry[] = [];
  for (const notice of notices.toSorted((left, right) => timeOf(right) - timeOf(left))) {
    const { id, conversationId, callNotificationType, direction = 'incoming' } = notice;
    if (!callNotificationType) {
      continue;
    }
    const received_at = timeOf(notice);
    const details = { timeStamp: received_at, messageId: id };
    const last = entries.at(-1);
    if (
      last?.conversationId === conversationId &&
      last.callNotificationType === callNotificationType &&
      isSameDay(last.received_at, received_at)
    ) {
      last.call_details.push(details);
    } else {
      entries.push({
        callNotificationType,
        conversationId,
        direction,
        received_at,
        call_details: [details],
      });
    }
  }
  return entries;
}

const timeOf = ({ received_at = 0 }: MessageAttributes) => received_at;
