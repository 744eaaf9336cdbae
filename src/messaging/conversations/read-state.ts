/** The user has read messages of a conversation. */
import { log } from '../../core/log';
import { settings } from '../../data/settings';
import { messagesChanged } from '../../state/conversations';
import type { ConversationModel } from './conversation';
import { getUnreadByConversation } from './load-messages';
import { MessageModel } from './message';
import { MOST_TIMES_IN_RECEIPT } from './read-receipts';
import { conversationsSurroundings } from './surroundings';

export interface MarkReadOptions {
  readonly sendReadReceipts?: boolean;
  readonly readAt?: number;
}

export async function markMessagesRead(
  conversation: ConversationModel,
  selectRead: (unread: readonly MessageModel[]) => readonly MessageModel[],
  { sendReadReceipts = true, readAt }: MarkReadOptions = {},
): Promise<void> {
  conversationsSurroundings.get().clearByConversationID(conversation.id);
  const newlyRead = selectRead(await getUnreadByConversation(conversation.id));
  for (const message of newlyRead) {
    message.markReadNoCommit(readAt);
  }
  const read = newlyRead.length > 0 ? await MessageModel.saveChanges(newlyRead) : [];
  if (read.length > 0) {
    globalThis.inboxStore?.dispatch(
      messagesChanged(read.map(message => message.getMessageModelProps())),
    );
  }
  await conversation.updateUnread();
  if (sendReadReceipts) {
    const fromOthers = read.filter(message => message.get('source') && !message.hasErrors());
    await sendReadReceiptsIfNeeded(
      conversation,
      fromOthers.flatMap(message => message.get('sent_at') || []),
    );
  }
}

/** Notices may have no time of receipt. */
export const wasReceivedBy = (message: MessageModel, date: number): boolean =>
  (message.get('received_at') ?? 0) <= date;

async function sendReadReceiptsIfNeeded(
  conversation: ConversationModel,
  timestamps: readonly number[],
): Promise<void> {
  if (
    timestamps.length > 0 &&
    conversation.isPrivate() &&
    settings.readReceipts.get() &&
    !conversation.isBlocked() &&
    !conversation.isIncomingRequest()
  ) {
    log.info(`Sending ${timestamps.length} read receipts.`);
    for (let start = 0; start < timestamps.length; start += MOST_TIMES_IN_RECEIPT) {
      const part = timestamps.slice(start, start + MOST_TIMES_IN_RECEIPT);
      await conversationsSurroundings.get().sendReadReceipt(conversation.id, part);
    }
  }
}
