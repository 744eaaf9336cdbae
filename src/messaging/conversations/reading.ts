/**
 * The user reads messages of a conversation. All that comes into view at once is marked together, and the contact hears of it
 * once.
 */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { sleepFor } from '../../core/promises';
import { throttle } from '../../core/rate-limits';
import { messagesChanged } from '../../state/conversations';
import { changedMessages } from './changed-messages';
import type { ConversationModel } from './conversation';
import { getMessageById, getUnreadByConversation } from './load-messages';
import { MessageModel } from './message';
import { MOST_TIMES_IN_RECEIPT } from './read-receipts';
import { conversationsSurroundings } from './surroundings';

interface MarkReadOptions {
  readonly sendReadReceipts?: boolean;
  /** When the user saw them, if that was before now. */
  readonly readAt?: number;
}

/** What the user has seen. Times may cover everything or, below all others, nothing. */
interface ToRead {
  readonly ids: Set<string>;
  receivedBy: number;
  sentBy: number;
}

const nothingToRead = (): ToRead => ({
  ids: new Set(),
  receivedBy: Number.NEGATIVE_INFINITY,
  sentBy: Number.NEGATIVE_INFINITY,
});

const joinToRead = (one: ToRead, other: ToRead): ToRead => ({
  ids: new Set([...one.ids, ...other.ids]),
  receivedBy: Math.max(one.receivedBy, other.receivedBy),
  sentBy: Math.max(one.sentBy, other.sentBy),
});

export class Reading {
  private lastReadTimestamp = 0;
  /** What the next marking covers. */
  private toRead = nothingToRead();

  constructor(private readonly conversation: ConversationModel) {}

  /** Marks everything read that was received up to the date, soon. */
  markRead(receivedBy: number): void {
    if (receivedBy !== this.lastReadTimestamp) {
      this.lastReadTimestamp = receivedBy;
      this.toRead.receivedBy = Math.max(this.toRead.receivedBy, receivedBy);
      this.markSoon();
    }
  }

  /** Marks everything read that was written up to the date, soon: we saw it on another device, whenever it came here. */
  markReadElsewhere(sentBy: number): void {
    this.toRead.sentBy = Math.max(this.toRead.sentBy, sentBy);
    this.markSoon();
  }

  /** Marks a message read that was in view, soon. Those before it may not have been. */
  markSeen(messageId: string): void {
    this.toRead.ids.add(messageId);
    this.markSoon();
  }

  async markReadBouncy(receivedBy: number, options?: MarkReadOptions): Promise<void> {
    await markMessagesRead(this.conversation, { ...nothingToRead(), receivedBy }, options);
  }

  private readonly markSoon = throttle(() => {
    this.markWhatWasSeen().catch(error =>
      log.error('Messages could not be marked as read:', error),
    );
  }, DURATION.SECONDS);

  private async markWhatWasSeen(): Promise<void> {
    // The others that came into view with the first one are named right after it.
    await sleepFor(0);
    const { toRead } = this;
    this.toRead = nothingToRead();
    try {
      await markMessagesRead(this.conversation, toRead);
    } catch (error) {
      // As on a full disk. The next marking covers them, too.
      this.toRead = joinToRead(toRead, this.toRead);
      throw error;
    }
  }
}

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

async function markMessagesRead(
  conversation: ConversationModel,
  toRead: ToRead,
  { sendReadReceipts = true, readAt }: MarkReadOptions = {},
): Promise<void> {
  conversationsSurroundings.get().clearByConversationID(conversation.id);
  const newlyRead = await loadWhatIsRead(conversation.id, toRead);
  for (const message of newlyRead) {
    message.markReadNoCommit(readAt);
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
  if (!sendReadReceipts) {
    return;
  }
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
