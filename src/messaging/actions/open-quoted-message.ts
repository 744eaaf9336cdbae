/** Leads from an answer to the message that it quotes. */
import type { PropsForQuote } from '../../state/message-props';
import { ToastUtils } from '../../state/toasts';
import { getMessagesBySentAt } from '../conversations/load-messages';
import { openConversationToSpecificMessage } from '../conversations/open-conversation';

export async function openQuotedMessage({
  messageId: sentAt,
  sender,
  referencedMessageNotFound,
}: PropsForQuote): Promise<void> {
  const candidates = referencedMessageNotFound ? [] : await getMessagesBySentAt(Number(sentAt));
  const quoted = candidates.find(message => message.getSource() === sender);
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
