import Database from 'better-sqlite3-multiple-ciphers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Connection } from '../open-instance';
import { setConnectionRules } from '../opening';
import { MIVRA_SCHEMA_VERSIONS } from './product-track';
import { migrateSchemaVersion, updateSchema } from './update-schema';
import { SCHEMA_VERSIONS } from './user-version-track';
import { createMivraSchemaTable } from './versions';

let connection: Connection;
beforeEach(() => {
  connection = new Database(':memory:');
  setConnectionRules(connection);
});
afterEach(() => {
  connection.close();
});

/** A file as it was when the program knew only that many steps. */
function migrateTo(userVersion: number, productVersion?: number): void {
  for (const step of SCHEMA_VERSIONS.slice(0, userVersion)) {
    step(0, connection);
  }
  if (productVersion !== undefined) {
    createMivraSchemaTable(connection);
    for (const step of MIVRA_SCHEMA_VERSIONS.slice(0, productVersion)) {
      step(0, connection);
    }
  }
}

function insert(table: string, row: Record<string, unknown>): void {
  const names = Object.keys(row);
  connection
    .prepare(`INSERT INTO ${table} (${names}) VALUES (${names.map(name => `$${name}`)})`)
    .run(row);
}

function insertConversation(record: {
  id: string;
  type: string;
  name?: string;
  [field: string]: unknown;
}) {
  const { id, type, name = null } = record;
  insert('conversations', { id, type, name, json: JSON.stringify(record) });
}

const read = (sql: string) => connection.prepare(sql).all();
const readRecords = (table: string) =>
  Object.fromEntries(
    connection
      .prepare<[], { id: string; json: string }>(`SELECT id, json FROM ${table}`)
      .all()
      .map(({ id, json }) => [id, JSON.parse(json)]),
  );

test('a new file gets the whole schema, and a second start changes nothing', () => {
  updateSchema(connection);
  const objects = () => read('SELECT type, name, tbl_name, sql FROM sqlite_master ORDER BY name');
  const schema = objects();
  updateSchema(connection);
  expect(objects()).toEqual(schema);

  expect(connection.pragma('user_version', { simple: true })).toBe(11);
  expect(connection.prepare('SELECT version FROM mivra_schema').pluck().all()).toEqual(
    Array.from({ length: 25 }, (_, version) => version),
  );
  const columns = (table: string) =>
    read(`SELECT name || ' ' || type AS text FROM pragma_table_info('${table}')`)
      .map(column => (column as { text: string }).text)
      .join(', ');
  expect(columns('messages')).toBe(
    'id STRING, json TEXT, unread INTEGER, expires_at INTEGER, sent BOOLEAN, sent_at INTEGER, ' +
      'conversationId STRING, received_at INTEGER, source STRING, hasAttachments INTEGER, ' +
      'hasFileAttachments INTEGER, hasVisualMediaAttachments INTEGER, walletAddress STRING, ' +
      'expireTimer INTEGER, expirationStartTimestamp INTEGER, type STRING, body TEXT, serverId INTEGER, ' +
      'serverTimestamp INTEGER, serverHash TEXT, isDeleted BOOLEAN',
  );
  expect(columns('unprocessed')).toBe(
    'id STRING, timestamp INTEGER, version INTEGER, attempts INTEGER, envelope TEXT, decrypted TEXT, ' +
      'source TEXT, serverTimestamp INTEGER, senderIdentity TEXT, serverHash TEXT',
  );
  const names = (type: string) =>
    connection
      .prepare(
        `SELECT name FROM sqlite_master WHERE type = ? AND name NOT LIKE 'sqlite_%' ORDER BY name`,
      )
      .pluck()
      .all(type);
  expect(names('table').filter(name => !String(name).startsWith('messages_fts_'))).toEqual(
    `attachment_downloads conversations encryptionKeyPairsForClosedGroupV2 guardNodes identityKeys items
    lastHashes lru_cache messages messages_fts mivra_schema nodesForPubkey openGroupRoomsV2 recipient_address
    seenMessages unprocessed`.split(/\s+/),
  );
  expect(names('index')).toEqual(
    `attachment_downloads_pending attachment_downloads_timestamp conversations_active conversations_type
    messages_conversation messages_duplicate_check messages_expires_at messages_hasAttachments
    messages_hasFileAttachments messages_hasVisualMediaAttachments messages_isDeleted messages_messageHash
    messages_receipt messages_serverHash messages_unread messages_without_timer unprocessed_id
    unprocessed_timestamp`.split(/\s+/),
  );
  expect(names('trigger')).toEqual([
    'messages_on_delete',
    'messages_on_insert',
    'messages_on_update',
  ]);
});

test('the first track carries the rows of the oldest file along', () => {
  migrateTo(1);
  const message = {
    id: 'm1',
    type: 'incoming',
    expireTimer: 5,
    body: 'hello there',
    sourceDevice: 1,
  };
  insert('messages', { id: 'm1', json: JSON.stringify(message) });
  const envelope = { version: 2, attempts: 3, envelope: 'AAAA', source: 'c7' };
  insert('unprocessed', { id: 'u1', timestamp: 7, json: JSON.stringify(envelope) });

  updateSchema(connection);

  expect(read('SELECT type, expireTimer, body FROM messages')).toEqual([
    { type: 'incoming', expireTimer: 5, body: 'hello there' },
  ]);
  expect(read("SELECT id FROM messages_fts WHERE messages_fts MATCH 'hello'")).toEqual([
    { id: 'm1' },
  ]);
  expect(read('SELECT * FROM unprocessed')).toEqual([
    {
      ...{ id: 'u1', timestamp: 7, ...envelope, decrypted: null },
      ...{ serverTimestamp: null, senderIdentity: null, serverHash: null },
    },
  ]);
  expect(readRecords('messages').m1).not.toHaveProperty('sourceDevice');
});

test('the second track carries the rows of its oldest file along', () => {
  migrateTo(11, 0);
  const legacy = (id: string) => `__vintrocale_group__!${id}`;
  const groupKey = `c7${'a'.repeat(64)}`;
  insertConversation({ id: 'RSS://feed', type: 'group' });
  insertConversation({
    id: legacy(groupKey),
    type: 'group',
    groupAdmins: ['admin', 'group-admin'],
  });
  insert('identityKeys', {
    id: groupKey,
    json: JSON.stringify({ id: groupKey, secretKey: 'secret' }),
  });
  insertConversation({
    id: 'admin',
    type: 'private',
    nickname: 'Al',
    profile: { displayName: 'Alice' },
  });
  insertConversation({ id: 'group-admin', type: 'group', moderators: ['x'] });
  // The short id exists already: the one with more messages stays, the short one when they are even.
  insertConversation({ id: legacy('busy'), type: 'group', mark: 'old' });
  insertConversation({ id: 'busy', type: 'group', mark: 'new' });
  insert('messages', {
    id: 'm1',
    conversationId: legacy('busy'),
    json: '{"id":"m1","read_by":["x"]}',
  });
  insertConversation({ id: legacy('even'), type: 'group', mark: 'old' });
  insertConversation({ id: 'even', type: 'group', mark: 'new' });

  updateSchema(connection);

  const conversations = readRecords('conversations');
  expect(Object.keys(conversations).sort()).toEqual([
    'admin',
    'busy',
    groupKey,
    'even',
    'group-admin',
  ]);
  expect(conversations[groupKey].id).toBe(groupKey);
  expect([conversations.busy.mark, conversations.even.mark]).toEqual(['old', 'new']);
  expect(conversations.admin).toMatchObject({ name: 'Alice', isApproved: 1, didApproveMe: 1 });
  expect(conversations['group-admin']).toMatchObject({ isApproved: 1, didApproveMe: 1 });
  expect(conversations['group-admin']).not.toHaveProperty('moderators');
  expect(readRecords('messages').m1).toEqual({ id: 'm1', conversationId: 'busy' });
  expect(read('SELECT conversationId FROM messages')).toEqual([{ conversationId: 'busy' }]);
  expect(read('SELECT groupPublicKey, json FROM encryptionKeyPairsForClosedGroupV2')).toEqual([
    {
      groupPublicKey: groupKey,
      json: JSON.stringify({ publicHex: 'a'.repeat(64), privateHex: 'secret' }),
    },
  ]);
});

test('a file between two steps runs only those it lacks', () => {
  migrateTo(11, 19);
  insert('lastHashes', { id: 'c7', snode: 'n', hash: 'h', expiresAt: 1 });
  updateSchema(connection);
  expect(read('SELECT id, hash, namespace FROM lastHashes')).toEqual([
    { id: 'c7', hash: 'h', namespace: 0 },
  ]);
  expect(connection.prepare('SELECT COUNT(*) FROM mivra_schema').pluck().get()).toBe(25);
});

test('a step that fails leaves the file as the step before left it', () => {
  migrateTo(11, 3);
  connection.exec('CREATE TABLE nodesForPubkey (x)');
  expect(() => updateSchema(connection)).toThrow('already exists');
  expect(connection.prepare('SELECT MAX(version) FROM mivra_schema').pluck().get()).toBe(4);
  connection.exec('DROP TABLE nodesForPubkey');
  updateSchema(connection);
  expect(connection.prepare('SELECT MAX(version) FROM mivra_schema').pluck().get()).toBe(24);
});

test.each([
  [0, 0],
  [18, 18],
  [19, 16],
])('a file without a version but %i schema changes counts as version %i', (changes, version) => {
  for (let change = 0; change < changes; change += 1) {
    connection.exec(`CREATE TABLE t${change} (x)`);
  }
  migrateSchemaVersion(connection);
  expect(connection.pragma('user_version', { simple: true })).toBe(version);
});

test('the search index follows every change of a message', () => {
  updateSchema(connection);
  const found = (word: string) =>
    connection.prepare('SELECT id FROM messages_fts WHERE messages_fts MATCH ?').pluck().all(word);
  insert('messages', { id: 'm1', json: '{"body":"first"}' });
  insert('messages', { id: 'm2', json: '{"body":"first"}' });
  expect(found('first')).toEqual(['m1', 'm2']);
  connection
    .prepare('INSERT OR REPLACE INTO messages (id, json) VALUES (?, ?)')
    .run('m1', '{"body":"second"}');
  connection.exec(`UPDATE messages SET json = '{"body":"third"}' WHERE id = 'm2'`);
  expect([found('first'), found('second'), found('third')]).toEqual([[], ['m1'], ['m2']]);
  connection.exec('DELETE FROM messages');
  expect(connection.prepare('SELECT COUNT(*) FROM messages_fts').pluck().get()).toBe(0);
});

test('an index that an earlier version built is built anew, once', () => {
  updateSchema(connection);
  connection.exec(`
    INSERT INTO messages (id, json, body) VALUES ('m1', '{}', 'one'), ('m2', '{}', 'two');
    DROP TRIGGER messages_on_delete;
    CREATE TRIGGER messages_on_delete AFTER DELETE ON messages BEGIN
      DELETE FROM messages_fts WHERE id = old.id;
    END;
    DELETE FROM messages_fts;
    INSERT INTO messages_fts (rowid, id, body) VALUES (7, 'm1', 'one'), (1, 'm2', 'two');
  `);
  const entries = () => read('SELECT rowid, id FROM messages_fts');
  updateSchema(connection);
  expect(entries()).toEqual([
    { rowid: 1, id: 'm1' },
    { rowid: 2, id: 'm2' },
  ]);
  connection.exec('DELETE FROM messages_fts');
  updateSchema(connection);
  expect(entries()).toEqual([]);
});
