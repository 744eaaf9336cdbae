/** Conversations on their way between the database and the models. */
import { channels } from './channel';
import { _cleanData } from './clean-data';
import type { StoredConversation } from './conversation-record';
import {
  recordHandlers,
  type StoredConversationModel,
  type StoredConversations,
} from './surroundings';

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

export async function removeConversation(id: string): Promise<void> {
  const conversation = await channels.getConversationById(id);
  if (conversation) {
    await channels.removeConversation(id);
    await recordHandlers.get().cleanUpConversation(conversation);
  }
}

export async function getConversationById(
  id: string,
): Promise<StoredConversationModel | undefined> {
  const conversation = await channels.getConversationById(id);
  return conversation ? recordHandlers.get().wrapConversation(conversation) : undefined;
}

export async function getAllConversations(): Promise<StoredConversations> {
  return recordHandlers.get().wrapConversations(await channels.getAllConversations());
}

export async function getAllOpenGroupV1Conversations(): Promise<StoredConversations> {
  return recordHandlers.get().wrapConversations(await channels.getAllOpenGroupV1Conversations());
}

export async function getAllOpenGroupV2Conversations(): Promise<StoredConversations> {
  return recordHandlers.get().wrapConversations(await channels.getAllOpenGroupV2Conversations());
}

export async function getAllGroupsInvolvingId(id: string): Promise<StoredConversations> {
  return recordHandlers.get().wrapConversations(await channels.getAllGroupsInvolvingId(id));
}
