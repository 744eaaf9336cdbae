/**
 * The first of the two migration tracks, its progress kept in the file's `user_version`. Declared column types are part
 * of the file format: a column declared STRING has numeric affinity, for one, and stays as it is.
 */
import type { Connection } from '../open-instance';
import { createStep, type MigrationStep } from './step';
import { setUserVersion } from './versions';

/**
 * The one number serves as the limit for skipping, as part of the logged name and as the value
 * written afterwards, so the three cannot drift apart. SQLite keeps `user_version` in the file's
 * header and rolls it back with the transaction, so a failed change leaves the old number
 * standing.
 */
function userVersionStep(version: number, change: (connection: Connection) => void): MigrationStep {
  return createStep(`updateToSchemaVersion${version}`, version, change, connection =>
    setUserVersion(connection, version),
  );
}

/**
 * Nothing here says IF NOT EXISTS: on a file that has a `messages` table already, the step throws
 * and is rolled back. Numeric affinity shows in the stored ids: the text '0123' put into a STRING
 * column comes back as the number 123, while text that does not look like a number stays text.
 */
const updateToSchemaVersion1 = userVersionStep(1, connection =>
  connection.exec(`
    CREATE TABLE messages (
      id STRING PRIMARY KEY ASC,
      json TEXT,
      unread INTEGER,
      expires_at INTEGER,
      sent BOOLEAN,
      sent_at INTEGER,
      schemaVersion INTEGER,
      conversationId STRING,
      received_at INTEGER,
      source STRING,
      sourceDevice STRING,
      hasAttachments INTEGER,
      hasFileAttachments INTEGER,
      hasVisualMediaAttachments INTEGER,
      walletAddress STRING
    );
    CREATE INDEX messages_unread ON messages (unread);
    CREATE INDEX messages_expires_at ON messages (expires_at);
    CREATE INDEX messages_receipt ON messages (sent_at);
    CREATE INDEX messages_schemaVersion ON messages (schemaVersion);
    CREATE INDEX messages_conversation ON messages (conversationId, received_at);
    CREATE INDEX messages_duplicate_check ON messages (source, sourceDevice, sent_at);
    CREATE INDEX messages_hasAttachments ON messages (conversationId, hasAttachments, received_at);
    CREATE INDEX messages_hasFileAttachments
      ON messages (conversationId, hasFileAttachments, received_at);
    CREATE INDEX messages_hasVisualMediaAttachments
      ON messages (conversationId, hasVisualMediaAttachments, received_at);

    CREATE TABLE unprocessed (id STRING, timestamp INTEGER, json TEXT);
    CREATE INDEX unprocessed_id ON unprocessed (id);
    CREATE INDEX unprocessed_timestamp ON unprocessed (timestamp);
  `),
);

/**
 * The added columns start as NULL, so the UPDATE fills them for existing rows from the message's
 * JSON. A field missing there stays NULL, but malformed JSON raises an error and undoes the step.
 */
const updateToSchemaVersion2 = userVersionStep(2, connection =>
  connection.exec(`
    ALTER TABLE messages ADD COLUMN expireTimer INTEGER;
    ALTER TABLE messages ADD COLUMN expirationStartTimestamp INTEGER;
    ALTER TABLE messages ADD COLUMN type STRING;
    CREATE INDEX messages_expiring ON messages (expireTimer, expirationStartTimestamp, expires_at);
    UPDATE messages SET
      expirationStartTimestamp = json_extract(json, '$.expirationStartTimestamp'),
      expireTimer = json_extract(json, '$.expireTimer'),
      type = json_extract(json, '$.type');
  `),
);

/**
 * Index names are unique within a file, so the old `messages_unread` must go before its successor
 * can take the name. Both new indexes are partial: a message with `expireTimer` 60 and no
 * `expires_at` is listed in `messages_without_timer` and leaves it once `expires_at` is set. A
 * query can use such an index only if its own WHERE clause implies the index's condition.
 */
const updateToSchemaVersion3 = userVersionStep(3, connection =>
  connection.exec(`
    DROP INDEX messages_expiring;
    DROP INDEX messages_unread;
    CREATE INDEX messages_without_timer ON messages (expireTimer, expires_at, type)
      WHERE expires_at IS NULL AND expireTimer IS NOT NULL;
    CREATE INDEX messages_unread ON messages (conversationId, unread) WHERE unread IS NOT NULL;
    ANALYZE;
  `),
);

/**
 * Conversations without an `active_at` take no room in the index on it. The STRING primary key is
 * not an alias of the rowid, as an INTEGER one would be; SQLite keeps a separate unique index for
 * it.
 */
const updateToSchemaVersion4 = userVersionStep(4, connection =>
  connection.exec(`
    CREATE TABLE conversations (
      id STRING PRIMARY KEY ASC,
      json TEXT,
      active_at INTEGER,
      type STRING,
      members TEXT,
      name TEXT,
      profileName TEXT,
      walletAddress STRING
    );
    CREATE INDEX conversations_active ON conversations (active_at) WHERE active_at IS NOT NULL;
    CREATE INDEX conversations_type ON conversations (type) WHERE type IS NOT NULL;
  `),
);

/**
 * The unique indexes allow one row for each pair of identity key and key id, so the same `keyId`
 * may recur under another identity. AUTOINCREMENT keeps the ids of deleted rows from being given
 * out again. `recipient_address` has no key at all and accepts duplicates. GROUPS is a keyword of
 * SQLite, hence the quotes.
 */
const updateToSchemaVersion6 = userVersionStep(6, connection =>
  connection.exec(`
    CREATE TABLE lastHashes (snode TEXT PRIMARY KEY, hash TEXT, expiresAt INTEGER);
    CREATE TABLE seenMessages (hash TEXT PRIMARY KEY, expiresAt INTEGER);

    CREATE TABLE mivras (id STRING PRIMARY KEY ASC, number STRING, json TEXT);
    CREATE INDEX mivras_number ON mivras (number) WHERE number IS NOT NULL;

    CREATE TABLE "groups" (id STRING PRIMARY KEY ASC, json TEXT);
    CREATE TABLE identityKeys (id STRING PRIMARY KEY ASC, json TEXT);
    CREATE TABLE items (id STRING PRIMARY KEY ASC, json TEXT);
    CREATE TABLE preKeys (id INTEGER PRIMARY KEY ASC, recipient STRING, json TEXT);
    CREATE TABLE signedPreKeys (id INTEGER PRIMARY KEY ASC, json TEXT);

    CREATE TABLE contactPreKeys (
      id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
      identityKeyString VARCHAR(255),
      keyId INTEGER,
      json TEXT
    );
    CREATE UNIQUE INDEX contact_prekey_identity_key_string_keyid
      ON contactPreKeys (identityKeyString, keyId);
    CREATE TABLE contactSignedPreKeys (
      id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
      identityKeyString VARCHAR(255),
      keyId INTEGER,
      json TEXT
    );
    CREATE UNIQUE INDEX contact_signed_prekey_identity_key_string_keyid
      ON contactSignedPreKeys (identityKeyString, keyId);

    CREATE TABLE recipient_address (address STRING, tx_hash STRING);
  `),
);

/**
 * SQLite cannot change a column's type in place, so the table is rebuilt with TEXT columns. The
 * numeric `id` column had turned a text such as '+4912' into 4912; the prefix makes it '+4912'
 * again, and TEXT affinity now keeps it so. The index is dropped first because it would follow the
 * renamed table and hold on to its name.
 */
const updateToSchemaVersion7 = userVersionStep(7, connection =>
  connection.exec(`
    DROP INDEX mivras_number;
    ALTER TABLE mivras RENAME TO mivras_old;
    CREATE TABLE mivras (id TEXT PRIMARY KEY, number TEXT, json TEXT);
    CREATE INDEX mivras_number ON mivras (number) WHERE number IS NOT NULL;
    INSERT INTO mivras (id, number, json) SELECT '+' || id, number, json FROM mivras_old;
    DROP TABLE mivras_old;
  `),
);

/**
 * The order matters: `body` is filled before the search table copies it, and the triggers come
 * last, so the filling does not fire them. From then on they carry changes of `messages` over. An
 * update removes the entry under the old id and inserts one under the new, which also covers a
 * changed id. As `id` is UNINDEXED, it cannot be matched by a search, and finding an entry by it
 * scans the search table.
 */
const updateToSchemaVersion8 = userVersionStep(8, connection =>
  connection.exec(`
    ALTER TABLE messages ADD COLUMN body TEXT;
    UPDATE messages SET body = json_extract(json, '$.body');

    CREATE VIRTUAL TABLE messages_fts USING fts5(id UNINDEXED, body);
    INSERT INTO messages_fts (id, body) SELECT id, body FROM messages;

    CREATE TRIGGER messages_on_insert AFTER INSERT ON messages BEGIN
      INSERT INTO messages_fts (id, body) VALUES (new.id, new.body);
    END;
    CREATE TRIGGER messages_on_delete AFTER DELETE ON messages BEGIN
      DELETE FROM messages_fts WHERE id = old.id;
    END;
    CREATE TRIGGER messages_on_update AFTER UPDATE ON messages BEGIN
      DELETE FROM messages_fts WHERE id = old.id;
      INSERT INTO messages_fts (id, body) VALUES (new.id, new.body);
    END;
  `),
);

/**
 * The two partial indexes divide the rows: `pending` 0 is listed by timestamp, any other number by
 * `pending`, and NULL in neither.
 */
const updateToSchemaVersion9 = userVersionStep(9, connection =>
  connection.exec(`
    CREATE TABLE attachment_downloads (
      id STRING PRIMARY KEY,
      timestamp INTEGER,
      pending INTEGER,
      json TEXT
    );
    CREATE INDEX attachment_downloads_timestamp ON attachment_downloads (timestamp)
      WHERE pending = 0;
    CREATE INDEX attachment_downloads_pending ON attachment_downloads (pending)
      WHERE pending != 0;
  `),
);

/**
 * The fields of the JSON become columns, and what is not named in the SELECT is lost with the old
 * table. A missing field becomes NULL. `id` has no unique constraint, so several rows may share
 * one.
 */
const updateToSchemaVersion10 = userVersionStep(10, connection =>
  connection.exec(`
    DROP INDEX unprocessed_id;
    DROP INDEX unprocessed_timestamp;
    ALTER TABLE unprocessed RENAME TO unprocessed_old;
    CREATE TABLE unprocessed (
      id STRING,
      timestamp INTEGER,
      version INTEGER,
      attempts INTEGER,
      envelope TEXT,
      decrypted TEXT,
      source TEXT,
      sourceDevice TEXT,
      serverTimestamp INTEGER
    );
    CREATE INDEX unprocessed_id ON unprocessed (id);
    CREATE INDEX unprocessed_timestamp ON unprocessed (timestamp);
    INSERT INTO unprocessed (
      id, timestamp, version, attempts, envelope, decrypted, source, sourceDevice, serverTimestamp
    )
    SELECT
      id,
      timestamp,
      json_extract(json, '$.version'),
      json_extract(json, '$.attempts'),
      json_extract(json, '$.envelope'),
      json_extract(json, '$.decrypted'),
      json_extract(json, '$.source'),
      json_extract(json, '$.sourceDevice'),
      json_extract(json, '$.serverTimestamp')
    FROM unprocessed_old;
    DROP TABLE unprocessed_old;
  `),
);

/**
 * The rows go with the table. A new file creates it in step 6 and drops it here within the same
 * run.
 */
const updateToSchemaVersion11 = userVersionStep(11, connection =>
  connection.exec('DROP TABLE "groups";'),
);

/**
 * The position gives the version: the entry at index 7 is step 8, and the length is logged as the
 * newest version. New steps belong at the end, and a number of 16 or below would be skipped by
 * files that `migrateSchemaVersion` has set to 16.
 */
export const SCHEMA_VERSIONS: readonly MigrationStep[] = [
  updateToSchemaVersion1,
  updateToSchemaVersion2,
  updateToSchemaVersion3,
  updateToSchemaVersion4,
  // Version 5 changed nothing and was never written to any file.
  () => {},
  updateToSchemaVersion6,
  updateToSchemaVersion7,
  updateToSchemaVersion8,
  updateToSchemaVersion9,
  updateToSchemaVersion10,
  updateToSchemaVersion11,
];
