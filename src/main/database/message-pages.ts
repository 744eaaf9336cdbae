/** Pages of a conversation, newest first, and the first unread message that a conversation opens at. */
import type { MessageAttributes } from '../../data/message-record';
import { IN_CONVERSATION, orderConversation } from './message-order';
import { prepare } from './open-instance';
import { getRecords } from './stored-records';

/** Messages on each side of an anchor; the newest page is twice as long. */
const absLimit = 30;
/** A conversation with fewer messages than this comes whole. */
const floorLoadAllMessagesInConvo = 70;

const ORDERED_MESSAGES = `
  SELECT messages.json FROM message_order AS place
    CROSS JOIN messages ON messages.rowid = place.message
    WHERE ${IN_CONVERSATION}`;

interface Place {
  readonly time: number;
  /** Orders messages of the same time. */
  readonly message: number;
}

export function getMessagesByConversation(
  conversationId: string,
  { messageId = null }: { messageId?: string | null } = {},
): MessageAttributes[] {
  orderConversation(conversationId);
  const isSmall = !hasMessages(conversationId, floorLoadAllMessagesInConvo);
  const anchorId = messageId || getFirstUnreadMessageIdInConversation(conversationId);
  if (anchorId) {
    const anchor = findPlace(anchorId, conversationId);
    if (anchor) {
      const halfWidth = isSmall ? floorLoadAllMessagesInConvo : absLimit;
      return getMessagesAround(conversationId, anchor, halfWidth);
    }
    console.log(
      `getMessagesByConversation: Could not find messageId ${messageId} in db with conversationId: ${conversationId}. Just fetching the convo as usual.`,
    );
  }
  const limit = isSmall ? floorLoadAllMessagesInConvo : 2 * absLimit;
  return getLastMessagesByConversation(conversationId, limit);
}

function hasMessages(conversationId: string, count: number): boolean {
  const sql = `SELECT 1 FROM message_order AS place WHERE ${IN_CONVERSATION} LIMIT 1 OFFSET ?`;
  return prepare(sql).get(conversationId, count - 1) !== undefined;
}

function findPlace(messageId: string, conversationId: string): Place | undefined {
  return prepare<Place>(
    `SELECT place.time, place.message FROM messages
      CROSS JOIN message_order AS place ON place.message = messages.rowid
      WHERE messages.id = ? AND messages.conversationId = ?`,
  ).get(messageId, conversationId);
}

function getMessagesAround(
  conversationId: string,
  { time, message }: Place,
  halfWidth: number,
): MessageAttributes[] {
  const newer = getRecords<MessageAttributes>(
    `${ORDERED_MESSAGES} AND (place.time, place.message) > (?, ?)
      ORDER BY place.time ASC, place.message ASC LIMIT ?`,
    conversationId,
    time,
    message,
    halfWidth,
  );
  const anchorAndOlder = getRecords<MessageAttributes>(
    `${ORDERED_MESSAGES} AND (place.time, place.message) <= (?, ?)
      ORDER BY place.time DESC, place.message DESC LIMIT ?`,
    conversationId,
    time,
    message,
    halfWidth + 1,
  );
  return [...newer.reverse(), ...anchorAndOlder];
}

export function getLastMessagesByConversation(
  conversationId: string,
  limit: number,
): MessageAttributes[] {
  if (!Number.isFinite(limit)) {
    throw new Error('limit must be a number');
  }
  orderConversation(conversationId);
  return getRecords(
    `${ORDERED_MESSAGES} ORDER BY place.time DESC, place.message DESC LIMIT ?`,
    conversationId,
    limit,
  );
}

/** Of calls long ago, behind a page of other messages, nobody is told. */
export function getCallMessagesByConversation(conversationId: string): MessageAttributes[] {
  orderConversation(conversationId);
  const notices = getRecords<MessageAttributes>(
    // The texts of a page take much longer to read than to look through.
    `SELECT json FROM (${ORDERED_MESSAGES} ORDER BY place.time DESC, place.message DESC LIMIT ?)
      WHERE instr(json, '"callNotificationType"') > 0`,
    conversationId,
    2 * absLimit,
  );
  return notices.filter(({ callNotificationType }) => callNotificationType);
}

export function getOldestMessageInConversation(conversationId: string): MessageAttributes[] {
  orderConversation(conversationId);
  return getRecords(
    `${ORDERED_MESSAGES} ORDER BY place.time ASC, place.message ASC LIMIT 1`,
    conversationId,
  );
}

const UNREAD_ORDER = 'serverTimestamp ASC, serverId ASC, sent_at ASC, received_at ASC';

export function getFirstUnreadMessageIdInConversation(conversationId: string): string | undefined {
  return findId(
    `SELECT id FROM messages WHERE conversationId = ? AND unread = 1
      ORDER BY ${UNREAD_ORDER} LIMIT 1`,
    conversationId,
  );
}

/** A mention stands in the body as "@" and the account id. */
export function getFirstUnreadMessageWithMention(
  conversationId: string,
  ourPubkey: string,
): string | undefined {
  if (!ourPubkey) {
    throw new Error('getFirstUnreadMessageWithMention needs our pubkey but nothing was given');
  }
  return findId(
    `SELECT id FROM messages WHERE conversationId = ? AND unread = 1 AND body LIKE ?
      ORDER BY ${UNREAD_ORDER} LIMIT 1`,
    conversationId,
    `%@${ourPubkey}%`,
  );
}

function findId(sql: string, ...values: unknown[]): string | undefined {
  const id = prepare<string | number>(sql)
    .pluck()
    .get(...values);
  // The column turns an id of digits alone into a number.
  return id === undefined ? undefined : String(id);
}
