/** Messages on their way between the database and the models. */
import { channels } from './channel';
import { _cleanData } from './clean-data';
import type { MessageAttributes, SearchHit } from './message-record';
import {
  type LoadedMessage,
  recordHandlers,
  type StoredMessageModel,
  type StoredMessages,
  updateExpiringMessagesCheck,
} from './surroundings';

/** Bounds the memory and the size of one job while a long conversation is emptied. */
const REMOVE_BATCH_SIZE = 500;

export async function saveMessage(message: MessageAttributes): Promise<string> {
  const id = await channels.saveMessage(_cleanData(message));
  updateExpiringMessagesCheck.peek()?.();
  return id;
}

export async function saveMessages(messages: MessageAttributes[]): Promise<void> {
  await channels.saveMessages(messages.map(_cleanData));
  // Messages that were read together have begun their countdowns.
  updateExpiringMessagesCheck.peek()?.();
}

export async function removeMessage(id: string): Promise<void> {
  const message = await channels.getMessageById(id);
  if (message) {
    await channels.removeMessage(id);
    await recordHandlers.get().cleanUpMessage(message);
  }
}

/** Leaves the attachment files where they are. */
export async function _removeMessages(ids: string[]): Promise<void> {
  await channels.removeMessage(ids);
}

/** Leaves the conversation itself. */
export async function removeAllMessagesInConversation(conversationId: string): Promise<void> {
  while (true) {
    const messages = await channels.getLastMessagesByConversation(
      conversationId,
      REMOVE_BATCH_SIZE,
    );
    if (messages.length === 0) {
      return;
    }
    await Promise.all(messages.map(recordHandlers.get().cleanUpMessage));
    await channels.removeMessage(messages.map(({ id }) => id));
  }
}

export async function getMessageById(
  id: string,
  skipTimerInit = false,
): Promise<StoredMessageModel | null> {
  return wrapOne(await channels.getMessageById(id), skipTimerInit);
}

export async function getMessageByServerId(
  serverId: number,
  skipTimerInit = false,
): Promise<StoredMessageModel | null> {
  return wrapOne(await channels.getMessageByServerId(serverId), skipTimerInit);
}

export async function getMessageBySenderAndSentAt(key: {
  source: string;
  sentAt: number;
}): Promise<StoredMessageModel | null> {
  return wrapOne((await channels.getMessageBySenderAndSentAt(key))[0]);
}

export async function getMessageBySenderAndTimestamp(key: {
  source: string;
  timestamp: number;
}): Promise<StoredMessageModel | null> {
  return wrapOne((await channels.getMessageBySenderAndTimestamp(key))[0]);
}

export async function getUnreadByConversation(conversationId: string): Promise<StoredMessages> {
  return wrapAll(await channels.getUnreadByConversation(conversationId));
}

export async function getMessagesBySentAt(sentAt: number): Promise<StoredMessages> {
  return wrapAll(await channels.getMessagesBySentAt(sentAt));
}

export async function getExpiredMessages(): Promise<StoredMessages> {
  return wrapAll(await channels.getExpiredMessages());
}

export async function getOutgoingWithoutExpiresAt(): Promise<StoredMessages> {
  return wrapAll(await channels.getOutgoingWithoutExpiresAt());
}

export async function getNextExpiringMessage(): Promise<StoredMessages> {
  return wrapAll(await channels.getNextExpiringMessage());
}

/** Newest first: around the given message, else around the first unread one, else the newest. */
export async function getMessagesByConversation(
  conversationId: string,
  {
    skipTimerInit = false,
    messageId = null,
  }: { skipTimerInit?: boolean; messageId?: string | null },
): Promise<StoredMessages> {
  const messages = await channels.getMessagesByConversation(conversationId, { messageId });
  return wrapAll(messages, skipTimerInit);
}

export async function getLastMessagesByConversation(
  conversationId: string,
  limit: number,
  skipTimerInit: boolean,
): Promise<StoredMessages> {
  const messages = await channels.getLastMessagesByConversation(conversationId, limit);
  return wrapAll(messages, skipTimerInit);
}

export async function getLastMessageIdInConversation(
  conversationId: string,
): Promise<string | null> {
  return (await channels.getLastMessagesByConversation(conversationId, 1))[0]?.id ?? null;
}

export async function getLastMessageInConversation(
  conversationId: string,
): Promise<StoredMessageModel | null> {
  return wrapOne((await channels.getLastMessagesByConversation(conversationId, 1))[0], true);
}

export async function getOldestMessageInConversation(
  conversationId: string,
): Promise<StoredMessageModel | null> {
  return wrapOne((await channels.getOldestMessageInConversation(conversationId))[0], true);
}

/** Those of the conversation's first page. */
export async function getCallMessagesByConversation(
  conversationId: string,
): Promise<MessageAttributes[]> {
  const messages = await channels.getMessagesByConversation(conversationId);
  return messages.filter(message => message.callNotificationType);
}

/** A message stands where its first hit stood. */
export async function searchMessages(query: string, limit: number): Promise<SearchHit[]> {
  const hits = await channels.searchMessages(query, limit);
  return [...new Map(hits.toReversed().map(hit => [hit.id, hit])).values()].toReversed();
}

function wrapOne(
  message: LoadedMessage | null | undefined,
  skipTimerInit = false,
): StoredMessageModel | null {
  return message ? recordHandlers.get().wrapMessage(markLoaded(message, skipTimerInit)) : null;
}

function wrapAll(messages: LoadedMessage[], skipTimerInit = false): StoredMessages {
  return recordHandlers
    .get()
    .wrapMessages(messages.map(message => markLoaded(message, skipTimerInit)));
}

function markLoaded(message: LoadedMessage, skipTimerInit: boolean): LoadedMessage {
  return skipTimerInit ? { ...message, skipTimerInit } : message;
}
