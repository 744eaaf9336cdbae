/** Turns messages of a room into those of its conversation. They are padded, but not encrypted. */
import { fromBase64ToArray } from '../../core/encoding';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache, isUsFromCache } from '../../core/own-identity';
import { removeMessagePadding } from '../../core/padding';
import { OstrelService } from '../../core/schema';
import type { ConversationModel } from '../conversations/conversation';
import {
  createPublicMessageSentFromNotUs,
  createPublicMessageSentFromUs,
  type PublicMessage,
} from '../conversations/message-factory';
import { isFarAhead } from '../receiving/content';
import { findDuplicate } from '../receiving/received-messages';
import {
  countFiles,
  isMessageEmpty,
  MAX_ATTACHMENTS,
  type ReceivedMessage,
  toRegularMessage,
} from '../receiving/regular-message';
import { MessageSentHandler } from '../sending/message-sent-handler';
import { getPostedHash } from '../sending/posted-hash';
import { type KnownPosts, noteCopy } from './copies';
import type { OpenGroupMessageV2 } from './room-message';

/** Without the conversation with whoever wrote it. */
export type RoomMessage = Omit<ReceivedMessage, 'sender'>;

/** Gives the message for its conversation, if any. It joins the known posts. */
export async function handleOpenGroupV2Message(
  post: OpenGroupMessageV2,
  conversation: ConversationModel,
  knownPosts: KnownPosts,
): Promise<RoomMessage | undefined> {
  const { base64EncodedData, sentTimestamp, sender, serverId } = post;
  if (isFarAhead(sentTimestamp)) {
    log.warn('A message of a room is ignored: it claims to come from the future');
    return undefined;
  }
  const padded = fromBase64ToArray(base64EncodedData);
  const { dataMessage } = OstrelService.Content.decode(removeMessagePadding(padded));
  const origin = { conversationId: conversation.id, serverId, serverTimestamp: sentTimestamp };
  if (isUsFromCache(sender) && (await completePost(origin, dataMessage?.timestamp))) {
    return undefined;
  }
  // Flags and reactions are for chats: anybody could set a room's timer for all, and a reaction alone would show nothing.
  const message = dataMessage && {
    ...toRegularMessage(dataMessage),
    flags: 0,
    reaction: undefined,
  };
  if (!message || isMessageEmpty(message) || countFiles(message) > MAX_ATTACHMENTS) {
    log.warn('A message of a room is ignored: there is nothing in it, or too much');
    return undefined;
  }
  // Without a time within, who writes "yes" twice writes the same bytes.
  const postedHash = dataMessage.timestamp ? getPostedHash(post) : undefined;
  const known = postedHash && knownPosts.messages.get(postedHash);
  if (known) {
    noteCopy(knownPosts, known, serverId);
    return undefined;
  }
  const model = isUsFromCache(sender)
    ? createPublicMessageSentFromUs(origin)
    : createPublicMessageSentFromNotUs({ ...origin, sender });
  if (postedHash) {
    knownPosts.messages.set(postedHash, model);
    model.set({ postedHash });
  }
  return { model, message };
}

/**
 * The room has a message whose post looked as if it had failed. Until then it has the time at which it was written. Gives
 * false for one that is not from this device.
 */
async function completePost(
  { conversationId, serverId, serverTimestamp }: PublicMessage,
  writtenAt: number | undefined,
): Promise<boolean> {
  const source = getOurPubKeyStrFromCache();
  const posted = writtenAt && (await findDuplicate({ conversationId, source, sent_at: writtenAt }));
  if (!posted || posted.serverId) {
    return false;
  }
  await MessageSentHandler.handlePublicMessageSentSuccess(
    { identifier: posted.id },
    { serverId, serverTimestamp },
  );
  return true;
}
