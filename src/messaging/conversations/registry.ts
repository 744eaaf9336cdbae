/**
 * The conversations of this window by id, for whoever looks one up. Conversations are made and deleted by the
 * `ConversationController`, which stands above their models.
 */
import type { ConversationModel } from './conversation';

const conversations = new Map<string, ConversationModel>();

export const registry = {
  conversations,
  /** Whether the stored conversations are all here. */
  isComplete: false,
};

/** Fails while the stored conversations are still on their way. */
export function getConversation(id: string): ConversationModel | undefined {
  if (!registry.isComplete) {
    throw new Error('getConversationController().get() needs complete initial fetch');
  }
  return conversations.get(id);
}

export const getConversationUnsafe = (id: string): ConversationModel | undefined =>
  conversations.get(id);
