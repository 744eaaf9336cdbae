/** The second migration track: one row in `mivra_schema` for every step that a file has been through. */
import { PubKey } from '../../../core/pubkey';
import { addClosedGroupEncryptionKeyPair, getIdentityKeyById } from '../closed-group-keys';
import {
  type ConversationRecord,
  getAllClosedGroupConversations,
  updateConversation,
} from '../conversations';
import { getMessagesCountByConversation } from '../messages';
import type { Connection } from '../open-instance';
import { jsonToObject, objectToJSON } from '../stored-records';
import { renewFtsTable } from './full-text-index';
import { createStep, type MigrationStep } from './step';
import { writeMivraSchemaVersion } from './versions';

function productStep(version: number, change: (connection: Connection) => void): MigrationStep {
  return createStep(`updateToMivraSchemaVersion${version}`, version, change, connection =>
    writeMivraSchemaVersion(version, connection),
  );
}

const updateToMivraSchemaVersion1 = productStep(1, connection =>
  connection.exec(`
    ALTER TABLE messages ADD COLUMN serverId INTEGER;
    CREATE TABLE servers (serverUrl STRING PRIMARY KEY ASC, token TEXT);
  `),
);

const updateToMivraSchemaVersion2 = productStep(2, connection =>
  connection.exec(`
    CREATE TABLE pairingAuthorisations (
      id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
      primaryDevicePubKey VARCHAR(255),
      secondaryDevicePubKey VARCHAR(255),
      isGranted BOOLEAN,
      json TEXT,
      UNIQUE (primaryDevicePubKey, secondaryDevicePubKey)
    );
  `),
);

const updateToMivraSchemaVersion3 = productStep(3, connection =>
  connection.exec(`
    CREATE TABLE guardNodes (
      id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
      ed25519PubKey VARCHAR(64)
    );
  `),
);

const updateToMivraSchemaVersion4 = productStep(4, connection =>
  connection.exec(`
    DROP TABLE lastHashes;
    CREATE TABLE lastHashes (
      id TEXT,
      snode TEXT,
      hash TEXT,
      expiresAt INTEGER,
      PRIMARY KEY (id, snode)
    );
    ALTER TABLE unprocessed ADD COLUMN senderIdentity TEXT;
  `),
);

const updateToMivraSchemaVersion5 = productStep(5, connection =>
  connection.exec('CREATE TABLE nodesForPubkey (pubkey TEXT PRIMARY KEY, json TEXT);'),
);

const updateToMivraSchemaVersion6 = productStep(6, connection =>
  connection.exec("DELETE FROM conversations WHERE type = 'group' AND id LIKE 'rss://%';"),
);

const updateToMivraSchemaVersion7 = productStep(7, connection =>
  connection.exec('DELETE FROM pairingAuthorisations;'),
);

const updateToMivraSchemaVersion8 = productStep(8, connection =>
  connection.exec('ALTER TABLE messages ADD COLUMN serverTimestamp INTEGER;'),
);

const updateToMivraSchemaVersion9 = productStep(9, removeLegacyGroupPrefix);

/** Where the short id has a conversation already, the one with more messages stays, with those of both. */
function removeLegacyGroupPrefix(connection: Connection): void {
  const legacyRecords = connection
    .prepare("SELECT json FROM conversations WHERE type = 'group' AND id LIKE ?")
    .pluck()
    .all(`${PubKey.PREFIX_GROUP_VINTROCALE}%`)
    .map(json => jsonToObject<ConversationRecord>(String(json)));
  const knownIds = new Set(
    connection.prepare('SELECT id FROM conversations').pluck().all().map(String),
  );

  const deleteConversation = connection.prepare('DELETE FROM conversations WHERE id = ?');
  const renameConversation = connection.prepare(
    'UPDATE conversations SET id = $newId, json = $json WHERE id = $oldId',
  );

  for (const record of legacyRecords) {
    const oldId = record.id;
    const newId = PubKey.removeVintrocalePrefixIfNeeded(oldId);
    console.log(`migrating conversation, ${oldId} to ${newId}`);
    if (knownIds.has(newId)) {
      console.log(
        'Found a duplicate conversation after prefix removing. We need to take care of it',
      );
      const countMessagesOld = getMessagesCountByConversation(oldId, connection);
      const countMessagesNew = getMessagesCountByConversation(newId, connection);
      console.log(`countMessagesOld: ${countMessagesOld}, countMessagesNew: ${countMessagesNew}`);
      deleteConversation.run(countMessagesOld > countMessagesNew ? newId : oldId);
    }
    renameConversation.run({ oldId, newId, json: objectToJSON({ ...record, id: newId }) });
  }
  const moveMessages = connection.prepare(
    `UPDATE messages SET
      conversationId = replace(conversationId, $prefix, ''),
      json = json_set(json, '$.conversationId', replace(conversationId, $prefix, ''))
    WHERE instr(conversationId, $prefix) = 1`,
  );
  renewFtsTable(connection, () => moveMessages.run({ prefix: PubKey.PREFIX_GROUP_VINTROCALE }));
}

const updateToMivraSchemaVersion10 = productStep(10, connection =>
  connection.exec(`
    CREATE TABLE encryptionKeyPairsForClosedGroupV2 (
      id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
      groupPublicKey TEXT,
      timestamp NUMBER,
      json TEXT
    );
  `),
);

const updateToMivraSchemaVersion11 = productStep(11, updateExistingClosedGroupV1ToClosedGroupV2);

/** Older closed groups kept their key pair as an identity key. */
function updateExistingClosedGroupV1ToClosedGroupV2(connection: Connection): void {
  for (const { id: groupId } of getAllClosedGroupConversations(connection)) {
    console.log('Migrating closed group v1 to v2: pubkey', groupId);
    try {
      const identityKey = getIdentityKeyById(groupId, connection);
      if (identityKey) {
        const { id, secretKey } = identityKey;
        const keyPair = { publicHex: PubKey.remove05PrefixIfNeeded(id), privateHex: secretKey };
        addClosedGroupEncryptionKeyPair(groupId, keyPair, connection);
      }
    } catch (error) {
      console.error(`Migrating closed group ${groupId} failed:`, error);
    }
  }
}

const updateToMivraSchemaVersion12 = productStep(12, connection =>
  connection.exec(`
    CREATE TABLE openGroupRoomsV2 (
      serverUrl TEXT NOT NULL,
      roomId TEXT NOT NULL,
      conversationId TEXT,
      json TEXT,
      PRIMARY KEY (serverUrl, roomId)
    );
  `),
);

const updateToMivraSchemaVersion13 = productStep(13, connection => {
  connection.pragma('secure_delete = ON');
});

const updateToMivraSchemaVersion14 = productStep(14, connection =>
  connection.exec(`
    DROP TABLE IF EXISTS servers;
    DROP TABLE IF EXISTS mivras;
    DROP TABLE IF EXISTS preKeys;
    DROP TABLE IF EXISTS contactPreKeys;
    DROP TABLE IF EXISTS contactSignedPreKeys;
    DROP TABLE IF EXISTS signedPreKeys;
    DROP TABLE IF EXISTS senderKeys;
  `),
);

const updateToMivraSchemaVersion15 = productStep(15, connection =>
  connection.exec(`
    DROP TABLE IF EXISTS pairingAuthorisations;
    DROP TRIGGER IF EXISTS messages_on_delete;
    DROP TRIGGER IF EXISTS messages_on_update;
  `),
);

const updateToMivraSchemaVersion16 = productStep(16, connection =>
  connection.exec(`
    ALTER TABLE messages ADD COLUMN serverHash TEXT;
    ALTER TABLE messages ADD COLUMN isDeleted BOOLEAN;
    CREATE INDEX messages_serverHash ON messages (serverHash) WHERE serverHash IS NOT NULL;
    CREATE INDEX messages_isDeleted ON messages (isDeleted) WHERE isDeleted IS NOT NULL;

    ALTER TABLE unprocessed ADD COLUMN serverHash TEXT;
    CREATE INDEX messages_messageHash ON unprocessed (serverHash) WHERE serverHash IS NOT NULL;
  `),
);

const updateToMivraSchemaVersion17 = productStep(17, connection =>
  connection.exec(`
    UPDATE conversations SET json = json_remove(
      json_set(json, '$.isApproved', 1),
      '$.moderators',
      '$.dataMessage',
      '$.accessKey',
      '$.profileSharing',
      '$.mivraRestoreSeen'
    );
  `),
);

const updateToMivraSchemaVersion18 = productStep(18, connection => renewFtsTable(connection));

const updateToMivraSchemaVersion19 = productStep(19, connection =>
  connection.exec(`
    DROP INDEX messages_schemaVersion;
    ALTER TABLE messages DROP COLUMN schemaVersion;
  `),
);

const updateToMivraSchemaVersion20 = productStep(20, nameFromProfile);

/** Contacts with a nickname but no name take the name of their profile. */
function nameFromProfile(connection: Connection): void {
  const records = connection
    .prepare(
      `SELECT json FROM conversations
      WHERE type = 'private'
        AND (name IS NULL OR name = '')
        AND json_extract(json, '$.nickname') <> ''`,
    )
    .pluck()
    .all()
    .map(json =>
      jsonToObject<
        ConversationRecord & { nickname?: unknown; profile?: { displayName?: unknown } }
      >(String(json)),
    );
  for (const record of records) {
    const displayName = record.profile?.displayName;
    if (typeof record.nickname === 'string' && typeof displayName === 'string' && displayName) {
      updateConversation({ ...record, name: displayName }, connection);
    }
  }
}

const updateToMivraSchemaVersion21 = productStep(21, connection =>
  connection.exec(`
    UPDATE conversations SET json = json_set(json, '$.didApproveMe', 1, '$.isApproved', 1)
      WHERE type = 'private';

    UPDATE conversations SET json = json_set(json, '$.didApproveMe', 1, '$.isApproved', 1)
      WHERE id IN (
        SELECT admin.value
        FROM conversations AS closedGroup, json_each(closedGroup.json, '$.groupAdmins') AS admin
        WHERE closedGroup.type = 'group' AND closedGroup.id NOT LIKE 'publicChat:%'
      );
  `),
);

const updateToMivraSchemaVersion22 = productStep(22, connection => {
  connection.exec('DROP INDEX IF EXISTS messages_duplicate_check');
  for (const table of ['messages', 'unprocessed']) {
    try {
      connection.exec(`ALTER TABLE ${table} DROP COLUMN sourceDevice`);
    } catch (error) {
      console.log(`Dropping sourceDevice of ${table} failed:`, (error as Error).message);
    }
  }
  connection.exec('CREATE INDEX messages_duplicate_check ON messages (source, sent_at)');

  renewFtsTable(connection, () =>
    connection.exec(`
      UPDATE messages SET json = json_remove(
        json, '$.schemaVersion', '$.recipients', '$.decrypted_at', '$.sourceDevice', '$.read_by'
      );
    `),
  );
});

const updateToMivraSchemaVersion23 = productStep(23, connection =>
  connection.exec(`
    ALTER TABLE lastHashes RENAME TO lastHashes_old;
    CREATE TABLE lastHashes (
      id TEXT,
      snode TEXT,
      hash TEXT,
      expiresAt INTEGER,
      namespace INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (id, snode, namespace)
    );
    INSERT INTO lastHashes (id, snode, hash, expiresAt)
      SELECT id, snode, hash, expiresAt FROM lastHashes_old;
    DROP TABLE lastHashes_old;
  `),
);

const updateToMivraSchemaVersion24 = productStep(24, connection =>
  connection.exec(
    'CREATE TABLE lru_cache (key STRING PRIMARY KEY, value STRING, accessed_at INTEGER);',
  ),
);

export const MIVRA_SCHEMA_VERSIONS: readonly MigrationStep[] = [
  updateToMivraSchemaVersion1,
  updateToMivraSchemaVersion2,
  updateToMivraSchemaVersion3,
  updateToMivraSchemaVersion4,
  updateToMivraSchemaVersion5,
  updateToMivraSchemaVersion6,
  updateToMivraSchemaVersion7,
  updateToMivraSchemaVersion8,
  updateToMivraSchemaVersion9,
  updateToMivraSchemaVersion10,
  updateToMivraSchemaVersion11,
  updateToMivraSchemaVersion12,
  updateToMivraSchemaVersion13,
  updateToMivraSchemaVersion14,
  updateToMivraSchemaVersion15,
  updateToMivraSchemaVersion16,
  updateToMivraSchemaVersion17,
  updateToMivraSchemaVersion18,
  updateToMivraSchemaVersion19,
  updateToMivraSchemaVersion20,
  updateToMivraSchemaVersion21,
  updateToMivraSchemaVersion22,
  updateToMivraSchemaVersion23,
  updateToMivraSchemaVersion24,
  // The next one is number 26: some files have been through a step 25 that is no more, and would pass another one over.
];
