/** Leads to where the user is spoken to. */
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { Data } from '../../data/data';
import {
  openConversationToSpecificMessage,
  openConversationWithMessages,
  watchForOpening,
} from '../conversations/open-conversation';

/** Opens a conversation at the oldest unread message that mentions us. */
export async function openAtUnreadMention(conversationKey: string): Promise<void> {
  const hasOpenedAnother = watchForOpening();
  const messageId = await Data.getFirstUnreadMessageWithMention(
    conversationKey,
    getOurPubKeyStrFromCache(),
  );
  if (hasOpenedAnother()) {
    return;
  }
  if (messageId) {
    await openConversationToSpecificMessage({
      conversationKey,
      messageIdToNavigateTo: messageId,
      shouldHighlightMessage: true,
    });
  } else {
    log.info('cannot open to latest mention as no unread mention are found');
    await openConversationWithMessages({ conversationKey });
  }
}
