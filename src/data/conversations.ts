/** Conversations on their way into the database. */
import { channels } from './channel';
import { _cleanData } from './clean-data';
import type { StoredConversation } from './conversation-record';

/** For a conversation that was just created; it fails for one that is stored already. */
export async function saveConversation(
  conversation: StoredConversation & { isOnline?: unknown },
): Promise<void> {
  const { isOnline: _transient, ...stored } = conversation;
  await channels.saveConversation(stored);
}

export async function updateConversation(conversation: StoredConversation): Promise<void> {
  await channels.updateConversation(_cleanData(conversation));
}
