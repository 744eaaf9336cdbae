/** A contact read our messages. */
import { log } from '../../core/log';
import { getOutgoingBySentAt } from './load-messages';
import { MessageModel } from './message';
import { getConversation } from './registry';

/** Each is looked up: one envelope has room for thousands. */
export const MOST_TIMES_IN_RECEIPT = 500;

/** `timestamps` say when the messages were sent. Never fails. */
export async function onReadReceipt({
  source,
  timestamps,
}: {
  readonly source: string;
  readonly timestamps: readonly number[];
}): Promise<void> {
  try {
    const conversation = getConversation(source);
    if (!conversation?.isPrivate()) {
      return;
    }
    const sent = await getOutgoingBySentAt(source, timestamps);
    // They can tell it as often as they like.
    const newlyRead = sent.filter(message => !isKnownAsRead(message));
    for (const message of newlyRead) {
      const [reader = source] = message.get('read_by') ?? [];
      message.set({
        read_by: [reader],
        expirationStartTimestamp: message.get('expirationStartTimestamp') ?? Date.now(),
        sent: true,
      });
    }
    if (newlyRead.length > 0) {
      const read = await MessageModel.saveChanges(newlyRead);
      for (const message of read) {
        message.dispatchMessageUpdate();
      }
      await conversation.updateLastMessage();
    }
  } catch (error) {
    log.error('ReadReceipts.onReceipt error:', error);
  }
}

function isKnownAsRead(message: MessageModel): boolean {
  const { read_by: readBy, expirationStartTimestamp, sent } = message.attributes;
  return Boolean(readBy?.length === 1 && expirationStartTimestamp && sent);
}
