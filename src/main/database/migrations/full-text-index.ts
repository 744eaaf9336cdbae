/** The full-text index over message bodies, and the triggers that keep it in step with the table `messages`. */
import type { Connection } from '../open-instance';

/**
 * An index entry has the rowid of its message: finding it by the message id would scan the whole index at every save,
 * since that column is not indexed. Most saves leave the body alone, and with it the index.
 */
const TRIGGERS = {
  messages_on_insert: `CREATE TRIGGER messages_on_insert AFTER INSERT ON messages BEGIN
    INSERT INTO messages_fts (rowid, id, body)
      VALUES (new.rowid, new.id, json_extract(new.json, '$.body'));
  END`,
  messages_on_delete: `CREATE TRIGGER messages_on_delete AFTER DELETE ON messages BEGIN
    DELETE FROM messages_fts WHERE rowid = old.rowid;
  END`,
  messages_on_update: `CREATE TRIGGER messages_on_update AFTER UPDATE ON messages
  WHEN new.id <> old.id OR json_extract(new.json, '$.body') IS NOT json_extract(old.json, '$.body')
  BEGIN
    DELETE FROM messages_fts WHERE rowid = old.rowid;
    INSERT INTO messages_fts (rowid, id, body)
      VALUES (new.rowid, new.id, json_extract(new.json, '$.body'));
  END`,
};

function dropFtsAndTriggers(connection: Connection): void {
  console.log('dropping fts5 table');
  for (const name of Object.keys(TRIGGERS)) {
    connection.exec(`DROP TRIGGER IF EXISTS ${name}`);
  }
  connection.exec('DROP TABLE IF EXISTS messages_fts');
}

/** The old index, if there was one, must be gone. */
export function rebuildFtsTable(connection: Connection): void {
  console.log('rebuildFtsTable');
  connection.exec('CREATE VIRTUAL TABLE messages_fts USING fts5(id UNINDEXED, body)');
  // The words of deleted messages would otherwise stay in the file for weeks.
  connection.exec("INSERT INTO messages_fts (messages_fts, rank) VALUES ('secure-delete', 1)");
  try {
    connection.exec(
      'INSERT INTO messages_fts (rowid, id, body) SELECT rowid, id, body FROM messages',
    );
  } catch {
    console.log('rebuildFtsTable: body column missing, extracting from json');
    connection.exec(`
      INSERT INTO messages_fts (rowid, id, body)
        SELECT rowid, id, json_extract(json, '$.body') FROM messages
    `);
  }
  for (const definition of Object.values(TRIGGERS)) {
    connection.exec(definition);
  }
  console.log('rebuildFtsTable built');
}

/** Files of earlier versions come with an index whose entries have rowids of their own. */
export function upgradeFtsTable(connection: Connection): void {
  const readDefinition = connection
    .prepare("SELECT sql FROM sqlite_master WHERE type = 'trigger' AND name = ?")
    .pluck();
  const isCurrent = Object.entries(TRIGGERS).every(
    ([name, definition]) => readDefinition.get(name) === definition,
  );
  if (!isCurrent) {
    renewFtsTable(connection);
  }
}

/** Takes a change of thousands of messages in between: to follow each of them would take the index longer. */
export function renewFtsTable(connection: Connection, changeMessages = () => {}): void {
  connection.transaction(() => {
    dropFtsAndTriggers(connection);
    changeMessages();
    rebuildFtsTable(connection);
  })();
}

/** Makes a change that leaves the words of all messages alone, without the trigger that would compare those of each. */
export function keepFtsTable(connection: Connection, changeMessages: () => void): void {
  connection.exec('DROP TRIGGER messages_on_update');
  changeMessages();
  connection.exec(TRIGGERS.messages_on_update);
}
