/** Turns messages of a room into those of its conversation. They are padded, but not encrypted. */
import { fromBase64ToArray } from '../../core/encoding';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache, isUsFromCache } from '../../core/own-identity';
import { removeMessagePadding } from '../../core/padding';
import { OstrelService } from '../../core/schema';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import {
  createPublicMessageSentFromNotUs,
  createPublicMessageSentFromUs,
  type PublicMessage,
} from '../conversations/message-factory';
import { findDuplicate, queueReceivedMessage } from '../receiving/received-messages';
import { isMessageEmpty, toRegularMessage } from '../receiving/regular-message';
import { MessageSentHandler } from '../sending/message-sent-handler';
import type { OpenGroupMessageV2 } from './room-message';

/** Completes when the message waits for its conversation, or is dropped. */
export async function handleOpenGroupV2Message(
  { base64EncodedData, sentTimestamp, sender, serverId }: OpenGroupMessageV2,
  conversation: ConversationModel,
): Promise<void> {
  const origin = { conversationId: conversation.id, serverId, serverTimestamp: sentTimestamp };
  if (isUsFromCache(sender) && (await completePost(origin))) {
    return;
  }
  const padded = fromBase64ToArray(base64EncodedData);
  const { dataMessage } = OstrelService.Content.decode(removeMessagePadding(padded));
  // What else a flag says is for chats: in a room, anybody could set the timer for all.
  const message = dataMessage && { ...toRegularMessage(dataMessage), flags: 0 };
  if (!message || isMessageEmpty(message)) {
    log.warn('A message of a room is ignored: there is nothing in it');
    return;
  }
  queueReceivedMessage(conversation, {
    model: isUsFromCache(sender)
      ? createPublicMessageSentFromUs(origin)
      : createPublicMessageSentFromNotUs({ ...origin, sender }),
    message,
    sender: await getConversationController().getOrCreateAndWait(sender, 'private'),
  });
}

/** The room has a message whose post looked as if it had failed. Gives false for one that is not from this device. */
async function completePost({
  conversationId,
  serverId,
  serverTimestamp,
}: PublicMessage): Promise<boolean> {
  const posted = await findDuplicate({
    conversationId,
    source: getOurPubKeyStrFromCache(),
    sent_at: serverTimestamp,
  });
  if (!posted) {
    return false;
  }
  await MessageSentHandler.handlePublicMessageSentSuccess(
    { identifier: posted.id },
    { serverId, serverTimestamp },
  );
  return true;
}
