/** The user has read messages of a conversation. */
import { log } from '../../core/log';
import { Storage } from '../../data/item-store';
import { SettingsKey } from '../../data/settings-key';
import { messagesChanged } from '../../state/conversations';
import type { ConversationModel } from './conversation';
import { getUnreadByConversation } from './load-messages';
import type { MessageModel } from './message';
import { saveMessages } from './save-messages';
import { conversationsSurroundings } from './surroundings';

export interface MarkReadOptions {
  readonly sendReadReceipts?: boolean;
  readonly readAt?: number;
}

export async function markMessagesRead(
  conversation: ConversationModel,
  isRead: (message: MessageModel) => boolean,
  { sendReadReceipts = true, readAt }: MarkReadOptions = {},
): Promise<void> {
  conversationsSurroundings.get().clearByConversationID(conversation.id);
  const read = (await getUnreadByConversation(conversation.id)).filter(isRead);
  if (read.length > 0) {
    for (const message of read) {
      message.markReadNoCommit(readAt);
    }
    await saveMessages(read.map(({ attributes }) => ({ ...attributes })));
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

export function wasReceivedBy(message: MessageModel, date: number): boolean {
  const receivedAt = message.get('received_at');
  return Boolean(receivedAt && receivedAt <= date);
}

async function sendReadReceiptsIfNeeded(
  conversation: ConversationModel,
  timestamps: readonly number[],
): Promise<void> {
  if (
    timestamps.length > 0 &&
    conversation.isPrivate() &&
    Storage.get(SettingsKey.settingsReadReceipt) &&
    !conversation.isBlocked() &&
    !conversation.isIncomingRequest()
  ) {
    log.info(`Sending ${timestamps.length} read receipts.`);
    await conversationsSurroundings.get().sendReadReceipt(conversation.id, timestamps);
  }
}
