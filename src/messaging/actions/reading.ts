/** What follows when the user sees messages. */
import { markConversationFullyRead } from '../../state/conversations';
import { getConversationController } from '../conversations/controller';
import { getMessageById } from '../conversations/load-messages';
import { sendReadReceiptsIfNeeded } from '../conversations/read-state';

/** The newest message is in view: what came before it has been read. */
export function markReadUpTo(conversationId: string, receivedAt: number): void {
  getConversationController().get(conversationId)?.markRead(receivedAt);
  globalThis.inboxStore?.dispatch(markConversationFullyRead(conversationId));
}

export async function markMessageRead(messageId: string): Promise<void> {
  const message = await getMessageById(messageId);
  if (!message?.isUnread()) {
    return;
  }
  await message.markRead(Date.now());
  const conversation = message.getConversation();
  const sentAt = message.get('sent_at');
  if (conversation && sentAt) {
    await sendReadReceiptsIfNeeded(conversation, [sentAt]);
  }
}
