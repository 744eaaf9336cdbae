/**
 * The order of all messages in time and their ids on the servers, kept in memory beside the file. The file's own indexes
 * do not give them: each look at a conversation's newest message would read the whole conversation.
 */
import type { Connection } from './open-instance';

const addPlace = `
  INSERT INTO ordered_conversations (id)
    SELECT new.conversationId
    WHERE NOT EXISTS (SELECT 1 FROM ordered_conversations WHERE id = new.conversationId);
  INSERT INTO message_order (message, conversation, time, serverId)
    SELECT new.rowid, number, COALESCE(new.serverTimestamp, new.sent_at, new.received_at, 0), new.serverId
    FROM ordered_conversations WHERE id = new.conversationId;`;

const removePlace = 'DELETE FROM message_order WHERE message = old.rowid;';

const CREATE = `
  CREATE TEMP TABLE ordered_conversations (number INTEGER PRIMARY KEY, id STRING UNIQUE);
  CREATE TEMP TABLE message_order (
    message INTEGER PRIMARY KEY,
    conversation INTEGER NOT NULL,
    time INTEGER NOT NULL,
    serverId INTEGER
  );

  INSERT INTO ordered_conversations (id) SELECT DISTINCT conversationId FROM messages;
  INSERT INTO message_order (message, conversation, time, serverId)
    SELECT messages.rowid, number, COALESCE(serverTimestamp, sent_at, received_at, 0), serverId
    FROM messages CROSS JOIN ordered_conversations ON ordered_conversations.id = conversationId;
  CREATE INDEX temp.message_order_time ON message_order (conversation, time);
  CREATE INDEX temp.message_order_serverId ON message_order (serverId) WHERE serverId IS NOT NULL;

  CREATE TEMP TRIGGER message_order_on_insert AFTER INSERT ON main.messages BEGIN ${addPlace} END;
  CREATE TEMP TRIGGER message_order_on_delete AFTER DELETE ON main.messages BEGIN ${removePlace} END;
  CREATE TEMP TRIGGER message_order_on_update AFTER UPDATE ON main.messages BEGIN
    ${removePlace} ${addPlace}
  END;`;

/** Part of opening the file. From then on triggers keep it in step with the messages. */
export function createMessageOrder(connection: Connection): void {
  connection.transaction(() => connection.exec(CREATE))();
}

/** Rows of one conversation in `message_order AS place`; binds the conversation's id. */
export const IN_CONVERSATION =
  'place.conversation = (SELECT number FROM ordered_conversations WHERE id = ?)';
