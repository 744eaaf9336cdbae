/** Finds out where a received data message belongs, and whether it may. */
import { log } from '../../core/log';
import { isUsFromCache } from '../../core/own-identity';
import { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import {
  createSwarmMessageSentFromNotUs,
  createSwarmMessageSentFromUs,
} from '../conversations/message-factory';
import { getEnvelopeId, getSender, type ReceivedEnvelope } from './envelope';
import { removeFromCache } from './envelope-cache';
import { isMember } from './group-members';
import { meetAccount, meetSender } from './meet-account';
import { appendFetchAvatarAndProfileJob } from './profile-updates';
import { queueReceivedMessage } from './received-messages';
import {
  countFiles,
  isMessageEmpty,
  MAX_ATTACHMENTS,
  type RegularMessage,
  toRegularMessage,
} from './regular-message';
import { receivingSurroundings } from './surroundings';

const { EXPIRATION_TIMER_UPDATE } = OstrelService.DataMessage.Flags;

/** Completes when the message waits for its conversation, or is dropped. */
export async function handleSwarmDataMessage(
  envelope: ReceivedEnvelope,
  dataMessage: OstrelService.DataMessage,
): Promise<void> {
  const { closedGroupControlMessage, syncTarget } = dataMessage;
  const drop = (reason: string) => {
    log.warn(reason);
    return removeFromCache(envelope);
  };
  if (envelope.senderIdentity && !isForGroup(dataMessage, envelope.source)) {
    return drop(`${getEnvelopeId(envelope)} was not written for the group that it came from`);
  }
  const message = await cleanIncomingDataMessage(envelope, dataMessage);
  if (closedGroupControlMessage) {
    const { contentHandlers } = receivingSurroundings.get();
    return contentHandlers.closedGroupControlMessage(envelope, closedGroupControlMessage);
  }
  const sender = getSender(envelope);
  const isOurs = isUsFromCache(sender);
  if (syncTarget && !isOurs) {
    return drop('Got a sync message from someone else than me. Dropping it.');
  }
  const target = syncTarget || envelope.source;
  const isToBeShown = holdsNews(message, PubKey.removeVintrocalePrefixIfNeeded(target));
  const conversation = isToBeShown ? await findConversation(envelope, target) : undefined;
  const senderConversation = conversation
    ? await meetSender(envelope)
    : getConversationController().get(sender);
  if (senderConversation && !isOurs && message.profile) {
    const { profile, profileKey } = message;
    const { timestamp, source } = envelope;
    appendFetchAvatarAndProfileJob(senderConversation, profile, profileKey, timestamp, source);
  }
  if (!isToBeShown) {
    return drop(`Message ${getEnvelopeId(envelope)} ignored; it was empty`);
  }
  if (!(conversation && senderConversation)) {
    // Whoever was removed may still hold a key. The news of a new member may only be late.
    log.warn(`${getEnvelopeId(envelope)} stays in the cache: its sender is no member of the group`);
    return;
  }
  const { messageHash, timestamp: sentAt } = envelope;
  const origin = { conversationId: conversation.id, messageHash, sentAt };
  queueReceivedMessage(conversation, {
    model: isOurs
      ? createSwarmMessageSentFromUs(origin)
      : createSwarmMessageSentFromNotUs({ ...origin, sender }),
    message,
    sender: senderConversation,
    envelope,
  });
}

/** Nobody can react where nothing was said. */
const holdsNews = (message: RegularMessage, targetId: string): boolean =>
  PubKey.validate(targetId) &&
  !isMessageEmpty(message) &&
  (!message.reaction || getConversationController().get(targetId) !== undefined);

/** Gives nothing for a group that we don't have, or that does not have the sender. */
async function findConversation(
  envelope: ReceivedEnvelope,
  target: string,
): Promise<ConversationModel | undefined> {
  const id = PubKey.removeVintrocalePrefixIfNeeded(target);
  const known = getConversationController().get(id);
  if (!envelope.senderIdentity) {
    // Only groups have the prefix.
    return id === target ? meetAccount(id) : known;
  }
  const sender = getSender(envelope);
  const isIn = known && (isUsFromCache(sender) || (await isMember(known, sender, envelope)));
  return isIn ? known : undefined;
}

async function cleanIncomingDataMessage(
  envelope: ReceivedEnvelope,
  dataMessage: OstrelService.DataMessage,
): Promise<RegularMessage> {
  const message = toRegularMessage(dataMessage);
  if (message.flags & EXPIRATION_TIMER_UPDATE) {
    return { ...message, body: '', attachments: [] };
  }
  if (message.flags !== 0) {
    throw new Error('Unknown flags in message');
  }
  const count = countFiles(message);
  if (count > MAX_ATTACHMENTS) {
    await removeFromCache(envelope);
    throw new Error(
      `Too many attachments: ${count} included in one message, max is ${MAX_ATTACHMENTS}`,
    );
  }
  return message;
}

/**
 * Who made a group may have given it keys that are in use elsewhere: their own, or those of another group. What somebody
 * wrote there would be taken for theirs here. Older programs name the group in no change to it.
 */
function isForGroup(
  { group, closedGroupControlMessage }: OstrelService.DataMessage,
  groupId: string,
): boolean {
  return group?.id
    ? PubKey.removeVintrocalePrefixIfNeeded(new TextDecoder().decode(group.id)) === groupId
    : closedGroupControlMessage !== undefined;
}
