/**
 * The conversations of this window by id, for whoever looks one up. The `ConversationController` fills it; it stands
 * above the models, and they must find each other without it.
 */
import type { ConversationModel } from './conversation';

export const registry = {
  conversations: new Map<string, ConversationModel>(),
  /** Whether the stored conversations are all here. */
  isComplete: false,
};

function assertComplete(): void {
  if (!registry.isComplete) {
    throw new Error('getConversationController().get() needs complete initial fetch');
  }
}

/** Fails while the stored conversations are still on their way. */
export function getConversation(id: string): ConversationModel | undefined {
  assertComplete();
  return getConversationUnsafe(id);
}

export const getConversationUnsafe = (id: string): ConversationModel | undefined =>
  registry.conversations.get(id);

/** How a text names an account. Peers may send the id of a group in its place. */
export function getContactProfileNameOrShortenedPubKey(id: string): string {
  const conversation = getConversation(id);
  return conversation?.isPrivate()
    ? conversation.getContactProfileNameOrShortenedPubKey()
    : (conversation?.getTitle() ?? id);
}

export function getContactProfileNameOrFullPubKey(id: string): string {
  const conversation = getConversationUnsafe(id);
  return conversation?.isPrivate()
    ? conversation.getContactProfileNameOrFullPubKey()
    : (conversation?.getTitle() ?? id);
}
