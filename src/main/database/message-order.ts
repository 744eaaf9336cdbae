/**
 * The order of all messages in time and their ids on the servers, kept in memory beside the file. The file's own indexes
 * do not give them: each look at a conversation's newest message would read the whole conversation.
 *
 * Putting a long history in order takes a while, so it is done in steps after the start. Who looks at a conversation
 * sooner waits for that one only.
 */
import { assertGlobalInstance, type Connection, prepare } from './open-instance';

/** Messages that a step puts in order: a few milliseconds' work. */
const STEP_SIZE = 1000;

const placeOf = (message: string) =>
  `${message}.rowid, number, COALESCE(${message}.serverTimestamp, ${message}.sent_at, ${message}.received_at, 0), ${message}.serverId`;

const addPlace = `
  INSERT INTO ordered_conversations (id)
    SELECT new.conversationId
    WHERE new.conversationId IS NOT NULL
      AND NOT EXISTS (SELECT 1 FROM ordered_conversations WHERE id = new.conversationId);
  INSERT INTO message_order (message, conversation, time, serverId)
    SELECT ${placeOf('new')} FROM ordered_conversations WHERE id = new.conversationId;`;

const removePlace = 'DELETE FROM message_order WHERE message = old.rowid;';

const FOLLOW_UPDATES = `
  CREATE TEMP TRIGGER message_order_on_update AFTER UPDATE ON main.messages BEGIN
    ${removePlace} ${addPlace}
  END;`;

const CREATE = `
  CREATE TEMP TABLE ordered_conversations (number INTEGER PRIMARY KEY, id STRING UNIQUE);
  CREATE TEMP TABLE message_order (
    message INTEGER PRIMARY KEY,
    conversation INTEGER NOT NULL,
    time INTEGER NOT NULL,
    serverId INTEGER
  );
  CREATE INDEX temp.message_order_time ON message_order (conversation, time);
  CREATE INDEX temp.message_order_serverId ON message_order (serverId) WHERE serverId IS NOT NULL;

  CREATE TEMP TRIGGER message_order_on_insert AFTER INSERT ON main.messages BEGIN ${addPlace} END;
  CREATE TEMP TRIGGER message_order_on_delete AFTER DELETE ON main.messages BEGIN ${removePlace} END;
  ${FOLLOW_UPDATES}`;

/** The message that the next step begins with, and the last one of the file as it was opened. */
let next = 0;
let last = 0;
/** Conversations that were put in order before their turn. */
const early = new Set<string>();

/** Part of opening the file. From then on triggers keep the order in step with the messages. */
export function createMessageOrder(connection: Connection): void {
  connection.transaction(() => connection.exec(CREATE))();
  const ends = connection.prepare<[], [number | null, number | null]>(
    'SELECT (SELECT MIN(rowid) FROM messages), (SELECT MAX(rowid) FROM messages)',
  );
  const [first, highest] = ends.raw().get() ?? [];
  next = first ?? 1;
  last = highest ?? 0;
  early.clear();
}

/** Rows of one conversation in `message_order AS place`; binds the conversation's id. Its messages must be in order. */
export const IN_CONVERSATION =
  'place.conversation = (SELECT number FROM ordered_conversations WHERE id = ?)';

/** Makes a change after which these conversations have no messages, without the trigger's work for each of those. */
export function emptyInOrder(ids: readonly string[], hideMessages: () => void): void {
  const connection = assertGlobalInstance();
  connection.exec('DROP TRIGGER message_order_on_update');
  hideMessages();
  const removePlaces = prepare(`DELETE FROM message_order AS place WHERE ${IN_CONVERSATION}`);
  for (const id of ids) {
    removePlaces.run(id);
  }
  connection.exec(FOLLOW_UPDATES);
}

export function orderConversation(id: string): void {
  if (next <= last && !early.has(id)) {
    putInOrder('conversationId = ?', id);
    early.add(id);
  }
}

/** For whoever looks at messages of all conversations. */
export function orderAllMessages(): void {
  for (const _step of stepsToOrder()) {
    // Nobody else works in between.
  }
}

export function* stepsToOrder(): Generator<void> {
  while (next <= last) {
    putInOrder('messages.rowid >= ? AND messages.rowid < ?', next, next + STEP_SIZE);
    next += STEP_SIZE;
    yield;
  }
}

/** What the triggers have placed meanwhile is placed anew. */
function putInOrder(condition: string, ...values: (string | number)[]): void {
  prepare(
    `INSERT OR IGNORE INTO ordered_conversations (id)
      SELECT DISTINCT conversationId FROM messages WHERE ${condition}`,
  ).run(...values);
  prepare(
    `INSERT OR REPLACE INTO message_order (message, conversation, time, serverId)
      SELECT ${placeOf('messages')}
      FROM messages CROSS JOIN ordered_conversations ON ordered_conversations.id = conversationId
      WHERE ${condition}`,
  ).run(...values);
}
