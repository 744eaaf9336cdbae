/** Emoji on messages: at most one of each account. */
import type { MessageModel } from './message';
import type { Reaction } from './surroundings';

/** The user picked an emoji on a message. Nothing comes back when that was refused. */
export async function sendMessageReaction(
  _messageId: string,
  _emoji: string,
): Promise<Reaction | undefined> {
  throw new Error('not built yet');
}

/**
 * Applies a reaction to the stored message that it is for. Only a message of the given conversation can be meant; for
 * our own copies that is the one that `syncTarget` names.
 */
export async function handleMessageReaction(
  _reaction: Reaction,
  _sender: string,
  _isOpenGroup: boolean,
  /** Of the message that carried it. */
  _messageHash: string | undefined,
  _conversationId: string,
): Promise<MessageModel | undefined> {
  throw new Error('not built yet');
}
