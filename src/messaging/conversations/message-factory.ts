/** New models of received messages; whoever receives them fills and saves them. */
import type { MessageModel } from './message';

interface SwarmMessage {
  readonly conversationId: string;
  readonly messageHash: string;
  readonly sentAt: number;
}

interface PublicMessage {
  readonly conversationId: string;
  readonly serverId: number;
  readonly serverTimestamp: number;
}

/** One of ours that another of our devices sent. */
export function createSwarmMessageSentFromUs(_message: SwarmMessage): MessageModel {
  throw new Error('not built yet');
}

export function createSwarmMessageSentFromNotUs(
  _message: SwarmMessage & { readonly sender: string },
): MessageModel {
  throw new Error('not built yet');
}

export function createPublicMessageSentFromUs(_message: PublicMessage): MessageModel {
  throw new Error('not built yet');
}

export function createPublicMessageSentFromNotUs(
  _message: PublicMessage & { readonly sender: string },
): MessageModel {
  throw new Error('not built yet');
}
