/** Leads from an answer to the message that it quotes. */
import type { PropsForQuote } from '../../state/message-props';
import { ToastUtils } from '../../state/toasts';
import { getMessagesBySentAt } from '../conversations/load-messages';
import { openConversationToSpecificMessage } from '../conversations/open-conversation';

/** The answer stands in the given conversation. */
export async function openQuotedMessage(
  { messageId: sentAt, sender, referencedMessageNotFound }: PropsForQuote,
  conversationId: string,
): Promise<void> {
  const sent = referencedMessageNotFound ? [] : await getMessagesBySentAt(Number(sentAt));
  const candidates = sent.filter(message => message.getSource() === sender);
  // What somebody sends into several chats at once may have the same time in each.
  const quoted =
    candidates.find(message => message.get('conversationId') === conversationId) ?? candidates[0];
  if (!quoted) {
    ToastUtils.pushOriginalNotFound();
    return;
  }
  await openConversationToSpecificMessage({
    conversationKey: quoted.get('conversationId'),
    messageIdToNavigateTo: quoted.id,
    shouldHighlightMessage: true,
  });
}
