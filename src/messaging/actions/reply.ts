/** Replying to a message. */
import { log } from '../../core/log';
import { getSelectedConversationKey, quoteMessage } from '../../state/conversations';
import { getConversationController } from '../conversations/controller';
import { getMessageById } from '../conversations/load-messages';
import { makeQuote } from '../conversations/quotes';

/** Puts the message's quote into the composer. */
export async function replyToMessage(messageId: string): Promise<void> {
  const message = await getMessageById(messageId);
  if (!message) {
    log.warn('Failed to find message to reply to');
    return;
  }
  const conversation = getConversationController().getOrThrow(message.get('conversationId'));
  const quote = await makeQuote(conversation.id, message);
  const state = globalThis.inboxStore?.getState();
  // The user may have opened another one meanwhile.
  if (state && getSelectedConversationKey(state) === conversation.id) {
    globalThis.inboxStore?.dispatch(quoteMessage(quote ?? undefined));
  }
}
