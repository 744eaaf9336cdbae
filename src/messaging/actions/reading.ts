/** What follows when the user sees messages. */
import { Data } from '../../data/data';
import { markConversationFullyRead, unreadMessageFound } from '../../state/conversations';
import { getConversationController } from '../conversations/controller';

/** The newest message is in view: what came before it has been read. */
export function markReadUpTo(conversationId: string, receivedAt: number): void {
  getConversationController().get(conversationId)?.reading.markRead(receivedAt);
  globalThis.inboxStore?.dispatch(markConversationFullyRead(conversationId));
}

export function markMessageRead(messageId: string, conversationId: string): void {
  getConversationController().get(conversationId)?.reading.markSeen(messageId);
}

/** Messages came while the user was away, and have moved each other out of view: they stay unread, below a line. */
export async function keepUnread(messageId: string, conversationKey: string): Promise<void> {
  const draw = (messageId: string) =>
    globalThis.inboxStore?.dispatch(unreadMessageFound({ conversationKey, messageId }));
  draw(messageId);
  // After days the first one may not even be loaded.
  const firstId = await Data.getFirstUnreadMessageIdInConversation(conversationKey);
  if (firstId) {
    draw(firstId);
  }
}
