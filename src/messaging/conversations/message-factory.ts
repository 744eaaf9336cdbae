/** New models of received messages; whoever receives them fills and saves them. */
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import type { MessageAttributes } from '../../data/message-record';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { MessageModel } from './message';

interface SwarmMessage {
  readonly conversationId: string;
  readonly messageHash: string;
  readonly sentAt: number;
}

export interface PublicMessage {
  readonly conversationId: string;
  readonly serverId: number;
  readonly serverTimestamp: number;
}

const fromUs = (): Partial<MessageAttributes> => ({
  source: getOurPubKeyStrFromCache(),
  type: 'outgoing',
  direction: 'outgoing',
  unread: 0,
  sent: true,
  sent_to: [],
});

const fromNotUs = (sender: string): Partial<MessageAttributes> => ({
  source: sender,
  type: 'incoming',
  direction: 'incoming',
  unread: 1,
});

const swarmMessage = ({ conversationId, messageHash, sentAt }: SwarmMessage) => ({
  conversationId,
  messageHash,
  sent_at: sentAt,
  received_at: Date.now(),
});

const publicMessage = ({ conversationId, serverId, serverTimestamp }: PublicMessage) => ({
  conversationId,
  messageHash: '',
  sent_at: serverTimestamp,
  received_at: serverTimestamp,
  serverTimestamp: serverTimestamp || undefined,
  serverId: serverId || undefined,
  isPublic: true,
});

/** One of ours that another of our devices sent: its countdown has begun. */
export function createSwarmMessageSentFromUs(message: SwarmMessage): MessageModel {
  // Countdowns go by our own clock, which may be hours ahead: the message would be gone at once.
  const age = Math.max(0, getNowWithNetworkOffset() - message.sentAt);
  const expirationStartTimestamp = Date.now() - age;
  return new MessageModel({ ...swarmMessage(message), ...fromUs(), expirationStartTimestamp });
}

export function createSwarmMessageSentFromNotUs(
  message: SwarmMessage & { readonly sender: string },
): MessageModel {
  return new MessageModel({ ...swarmMessage(message), ...fromNotUs(message.sender) });
}

export function createPublicMessageSentFromUs(message: PublicMessage): MessageModel {
  return new MessageModel({ ...publicMessage(message), ...fromUs() });
}

export function createPublicMessageSentFromNotUs(
  message: PublicMessage & { readonly sender: string },
): MessageModel {
  return new MessageModel({ ...publicMessage(message), ...fromNotUs(message.sender) });
}
