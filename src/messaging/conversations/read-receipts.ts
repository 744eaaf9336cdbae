/** A contact read our message. */
import { log } from '../../core/log';
import { getMessagesBySentAt } from './load-messages';
import { getConversation } from './registry';

/** Each is looked up: one envelope has room for thousands. */
export const MOST_TIMES_IN_RECEIPT = 500;

/** `timestamp` says when the message was sent. Never fails. */
export async function onReadReceipt({
  source,
  timestamp,
}: {
  readonly source: string;
  readonly timestamp: number;
}): Promise<void> {
  try {
    const message = (await getMessagesBySentAt(timestamp)).find(
      candidate => candidate.isOutgoing() && candidate.get('conversationId') === source,
    );
    const conversation = getConversation(source);
    if (!message || !conversation?.isPrivate()) {
      log.info('No message for read receipt', source, timestamp);
      return;
    }
    const [reader = source] = message.get('read_by') ?? [];
    message.set({
      read_by: [reader],
      expirationStartTimestamp: message.get('expirationStartTimestamp') ?? Date.now(),
      sent: true,
    });
    await message.commit();
    await conversation.updateLastMessage();
  } catch (error) {
    log.error('ReadReceipts.onReceipt error:', error);
  }
}
