/**
 * The order of all messages in time, kept in memory beside the file. The file's own indexes cannot give it: without this
 * one, each look at a conversation's newest message would read the whole conversation.
 */
import { assertGlobalInstance, type Connection } from './open-instance';

const addPlace = `
  INSERT INTO ordered_conversations (id)
    SELECT new.conversationId
    WHERE NOT EXISTS (SELECT 1 FROM ordered_conversations WHERE id = new.conversationId);
  INSERT INTO message_order (message, conversation, time)
    SELECT new.rowid, number, COALESCE(new.serverTimestamp, new.sent_at, new.received_at, 0)
    FROM ordered_conversations WHERE id = new.conversationId;`;

const removePlace = 'DELETE FROM message_order WHERE message = old.rowid;';

const CREATE = `
  CREATE TEMP TABLE ordered_conversations (number INTEGER PRIMARY KEY, id STRING UNIQUE);
  CREATE TEMP TABLE message_order (
    message INTEGER PRIMARY KEY,
    conversation INTEGER NOT NULL,
    time INTEGER NOT NULL
  );

  INSERT INTO ordered_conversations (id) SELECT DISTINCT conversationId FROM messages;
  INSERT INTO message_order (message, conversation, time)
    SELECT messages.rowid, number, COALESCE(serverTimestamp, sent_at, received_at, 0)
    FROM messages CROSS JOIN ordered_conversations ON ordered_conversations.id = conversationId;
  CREATE INDEX temp.message_order_time ON message_order (conversation, time);

  CREATE TEMP TRIGGER message_order_on_insert AFTER INSERT ON main.messages BEGIN ${addPlace} END;
  CREATE TEMP TRIGGER message_order_on_delete AFTER DELETE ON main.messages BEGIN ${removePlace} END;
  CREATE TEMP TRIGGER message_order_on_update AFTER UPDATE ON main.messages BEGIN
    ${removePlace} ${addPlace}
  END;`;

const ordered = new WeakSet<Connection>();

/** Made at the first query that needs it; from then on triggers keep it in step with the messages. */
export function ensureMessageOrder(): void {
  const connection = assertGlobalInstance();
  if (!ordered.has(connection)) {
    connection.transaction(() => connection.exec(CREATE))();
    ordered.add(connection);
  }
}

/** Rows of one conversation in `message_order AS place`; binds the conversation's id. */
export const IN_CONVERSATION =
  'place.conversation = (SELECT number FROM ordered_conversations WHERE id = ?)';
