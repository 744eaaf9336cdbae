/** Tells a contact that we saved an attachment of theirs, if we tell them what we read. */
import { log } from '../../core/log';
import { isUsFromCache } from '../../core/own-identity';
import { PubKey } from '../../core/pubkey';
import { getConversationController } from '../conversations/controller';
import { getMessageQueue } from './message-queue';
import { DataExtractionNotificationMessage } from './messages/control-messages';

export async function sendDataExtractionNotification(
  conversationId: string,
  attachmentSender: string,
  referencedAttachmentTimestamp: number,
): Promise<void> {
  const conversation = getConversationController().get(conversationId);
  if (!conversation?.canHearOfReading() || isUsFromCache(attachmentSender)) {
    log.warn('Not sending saving attachment notification for', attachmentSender);
    return;
  }
  const notification = new DataExtractionNotificationMessage({
    timestamp: Date.now(),
    referencedAttachmentTimestamp,
  });
  log.info(
    `Sending DataExtractionNotification to ${conversationId} about attachment: ${referencedAttachmentTimestamp}`,
  );
  try {
    await getMessageQueue().sendToPubKey(new PubKey(conversationId), notification);
  } catch (error) {
    log.warn('failed to send data extraction notification', error);
  }
}
