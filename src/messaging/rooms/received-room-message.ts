/** Turns messages of a room into those of its conversation. They are padded, but not encrypted. */
import { fromBase64ToArray } from '../../core/encoding';
import { log } from '../../core/log';
import { isUsFromCache } from '../../core/own-identity';
import { removeMessagePadding } from '../../core/padding';
import { OstrelService } from '../../core/schema';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import {
  createPublicMessageSentFromNotUs,
  createPublicMessageSentFromUs,
} from '../conversations/message-factory';
import { queueReceivedMessage } from '../receiving/received-messages';
import { isMessageEmpty, toRegularMessage } from '../receiving/regular-message';
import type { OpenGroupMessageV2 } from './room-message';

/** Completes when the message waits for its conversation, or is dropped. */
export async function handleOpenGroupV2Message(
  { base64EncodedData, sentTimestamp, sender, serverId }: OpenGroupMessageV2,
  conversation: ConversationModel,
): Promise<void> {
  const padded = fromBase64ToArray(base64EncodedData);
  const { dataMessage } = OstrelService.Content.decode(removeMessagePadding(padded));
  if (!dataMessage) {
    log.warn('Invalid decoded opengroup message: no dataMessage');
    return;
  }
  // What else a flag says is for chats: in a room, anybody could set the timer for all.
  const message = { ...toRegularMessage(dataMessage), flags: 0 };
  if (isMessageEmpty(message)) {
    log.warn('A message of a room is ignored; it was empty');
    return;
  }
  const origin = {
    conversationId: conversation.id,
    serverId,
    serverTimestamp: sentTimestamp,
  };
  queueReceivedMessage(conversation, {
    model: isUsFromCache(sender)
      ? createPublicMessageSentFromUs(origin)
      : createPublicMessageSentFromNotUs({ ...origin, sender }),
    message,
    sender: await getConversationController().getOrCreateAndWait(sender, 'private'),
  });
}
