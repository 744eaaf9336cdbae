/** An outgoing message that has its destination: what is queued, kept and sent. */
import type { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import type { RawMessage } from '../../data/pending-messages';
import {
  ClosedGroupEncryptionPairReplyMessage,
  ClosedGroupNewMessage,
} from './messages/closed-group-control';
import { ClosedGroupMessage } from './messages/closed-group-message';
import { ExpirationTimerUpdateMessage } from './messages/control-messages';
import type { ContentMessage } from './messages/message';

export type { RawMessage };

const { CLOSED_GROUP_MESSAGE, MIVRA_MESSAGE } = OstrelService.Envelope.Type;

function toRawMessage(destination: PubKey, message: ContentMessage, isGroup = false): RawMessage {
  return {
    identifier: message.identifier,
    plainTextBuffer: message.plainTextBuffer(),
    device: destination.key,
    ttl: message.ttl(),
    encryption: getEncryptionTypeFromMessageType(message, isGroup),
  };
}

function getEncryptionTypeFromMessageType(
  message: ContentMessage,
  isGroup: boolean,
): OstrelService.Envelope.Type {
  // They hand out the group's key pair, so they travel one-to-one.
  if (
    message instanceof ClosedGroupNewMessage ||
    message instanceof ClosedGroupEncryptionPairReplyMessage
  ) {
    return MIVRA_MESSAGE;
  }
  const isForGroup =
    isGroup ||
    message instanceof ClosedGroupMessage ||
    (message instanceof ExpirationTimerUpdateMessage && message.groupId !== undefined);
  return isForGroup ? CLOSED_GROUP_MESSAGE : MIVRA_MESSAGE;
}

export const MessageUtils = { toRawMessage };
