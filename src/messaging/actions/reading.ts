/** What follows when the user sees messages. */
import { markConversationFullyRead } from '../../state/conversations';
import { getConversationController } from '../conversations/controller';

/** The newest message is in view: what came before it has been read. */
export function markReadUpTo(conversationId: string, receivedAt: number): void {
  getConversationController().get(conversationId)?.markRead(receivedAt);
  globalThis.inboxStore?.dispatch(markConversationFullyRead(conversationId));
}

export function markMessageRead(messageId: string, conversationId: string): void {
  getConversationController().get(conversationId)?.markSeen(messageId);
}
