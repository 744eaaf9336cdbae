/** The user has read messages of a conversation. */
import { log } from '../../core/log';
import { messagesChanged } from '../../state/conversations';
import { changedMessages } from './changed-messages';
import type { ConversationModel } from './conversation';
import { getMessageById, getUnreadByConversation } from './load-messages';
import { MessageModel } from './message';
import { MOST_TIMES_IN_RECEIPT } from './read-receipts';
import { conversationsSurroundings } from './surroundings';

/** What the user has seen. Times may cover everything or, below all others, nothing. */
interface ToRead {
  readonly ids: Set<string>;
  receivedBy: number;
  sentBy: number;
}

export const nothingToRead = (): ToRead => ({
  ids: new Set(),
  receivedBy: Number.NEGATIVE_INFINITY,
  sentBy: Number.NEGATIVE_INFINITY,
});

export const joinToRead = (one: ToRead, other: ToRead): ToRead => ({
  ids: new Set([...one.ids, ...other.ids]),
  receivedBy: Math.max(one.receivedBy, other.receivedBy),
  sentBy: Math.max(one.sentBy, other.sentBy),
});

/** A room may have thousands of unread messages: they are read only where a time asks for it. */
async function loadWhatIsRead(
  conversationId: string,
  { ids, receivedBy, sentBy }: ToRead,
): Promise<MessageModel[]> {
  if (Math.max(receivedBy, sentBy) === Number.NEGATIVE_INFINITY) {
    const seen = await Promise.all([...ids].map(getMessageById));
    return seen.flatMap(message => (message?.isUnread() ? message : []));
  }
  const unread = await getUnreadByConversation(conversationId);
  return unread.filter(
    message =>
      ids.has(message.id) ||
      // Notices may have no time of receipt.
      (message.get('received_at') ?? 0) <= receivedBy ||
      (message.get('sent_at') ?? 0) <= sentBy,
  );
}

export async function markMessagesRead(
  conversation: ConversationModel,
  toRead: ToRead,
): Promise<void> {
  conversationsSurroundings.get().clearByConversationID(conversation.id);
  const newlyRead = await loadWhatIsRead(conversation.id, toRead);
  for (const message of newlyRead) {
    message.markReadNoCommit();
  }
  const read = newlyRead.length > 0 ? await MessageModel.saveChanges(newlyRead) : [];
  if (read.length > 0) {
    for (const { id } of read) {
      changedMessages.drop(id);
    }
    globalThis.inboxStore?.dispatch(
      messagesChanged(read.map(message => message.getMessageModelProps())),
    );
  }
  await conversation.updateUnread();
  const fromOthers = read.filter(message => message.get('source') && !message.hasErrors());
  await sendReadReceiptsIfNeeded(
    conversation,
    fromOthers.flatMap(message => message.get('sent_at') || []),
  );
}

async function sendReadReceiptsIfNeeded(
  conversation: ConversationModel,
  timestamps: readonly number[],
): Promise<void> {
  if (timestamps.length > 0 && conversation.canHearOfReading()) {
    log.info(`Sending ${timestamps.length} read receipts.`);
    for (let start = 0; start < timestamps.length; start += MOST_TIMES_IN_RECEIPT) {
      const part = timestamps.slice(start, start + MOST_TIMES_IN_RECEIPT);
      await conversationsSurroundings.get().sendReadReceipt(conversation.id, part);
    }
  }
}
