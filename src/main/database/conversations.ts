/** Saves and reads conversations. */
import { toPlainName } from '../../core/search-term';
import type { StoredConversation } from '../../data/conversation-record';
import { assertGlobalInstanceOrInstance, type Connection, prepare } from './open-instance';
import { count, getRecords, jsonToObject, objectToJSON } from './stored-records';

const MAX_SEARCH_RESULTS = 50;

/** Migrations meet records that lack even the type. */
export type ConversationRecord = Pick<StoredConversation, 'id'> & Partial<StoredConversation>;

function conversationColumns(record: ConversationRecord) {
  return {
    id: record.id,
    json: objectToJSON(record),
    active_at: record.active_at ?? null,
    type: record.type ?? null,
    members: record.members?.join(' ') ?? null,
    name: record.name ?? null,
    profileName: record.profileName ?? null,
  };
}

/** A plain insert: only a conversation that was just created is saved this way. It replaces one that cannot be read. */
export function saveConversation(conversation: StoredConversation): void {
  if (!getConversationById(conversation.id)) {
    prepare('DELETE FROM conversations WHERE id = ?').run(conversation.id);
  }
  prepare(
    `INSERT INTO conversations (id, json, active_at, type, members, name, profileName)
      VALUES ($id, $json, $active_at, $type, $members, $name, $profileName)`,
  ).run(conversationColumns(conversation));
}

/** Changes nothing when the conversation has no row. */
export function updateConversation(record: ConversationRecord, connection?: Connection): void {
  prepare(
    `UPDATE conversations SET
      json = $json,
      active_at = $active_at,
      type = $type,
      members = $members,
      name = $name,
      profileName = $profileName
    WHERE id = $id`,
    assertGlobalInstanceOrInstance(connection),
  ).run(conversationColumns(record));
}

export function updateWalletAddressInConversation({
  id,
  walletAddress,
}: {
  id: string;
  walletAddress: string | null;
}): void {
  prepare('UPDATE conversations SET walletAddress = ? WHERE id = ?').run(walletAddress, id);
}

export function removeAllConversations(): void {
  prepare('DELETE FROM conversations').run();
}

/** A record without these would end the start of every window. */
const readConversations = (sql: string, ...values: unknown[]): StoredConversation[] =>
  getRecords<StoredConversation>(sql, ...values).filter(({ id, type }) => id && type);

export function getConversationById(id: string): StoredConversation | null {
  return readConversations('SELECT json FROM conversations WHERE id = ?', id)[0] ?? null;
}

export function getConversationCount(): number {
  return count('SELECT COUNT(*) FROM conversations');
}

export function getAllConversations(): StoredConversation[] {
  return readConversations('SELECT json FROM conversations ORDER BY id ASC');
}

/** Rooms of the first server version had the number 1 for an id. */
export function getAllOpenGroupV1Conversations(): StoredConversation[] {
  return readConversations(
    `SELECT json FROM conversations WHERE type = 'group' AND id LIKE 'publicChat:1@%'
      ORDER BY id ASC`,
  );
}

/** All rooms: one of today may be called "1", too. */
export function getAllOpenGroupV2Conversations(): StoredConversation[] {
  return readConversations(
    `SELECT json FROM conversations WHERE type = 'group' AND id LIKE 'publicChat:_%@%'
      ORDER BY id ASC`,
  );
}

export function getAllClosedGroupConversations(connection?: Connection): StoredConversation[] {
  return prepare<string>(
    `SELECT json FROM conversations WHERE type = 'group' AND id NOT LIKE 'publicChat:%'
      ORDER BY id ASC`,
    assertGlobalInstanceOrInstance(connection),
  )
    .pluck()
    .all()
    .map(json => jsonToObject(json));
}

export function getAllGroupsInvolvingId(id: string): StoredConversation[] {
  return readConversations(
    `SELECT json FROM conversations WHERE type = 'group' AND INSTR(members, ?) > 0
      ORDER BY id ASC`,
    id,
  );
}

export function searchConversations(text: string): StoredConversation[] {
  const plainText = toPlainName(text);
  // Of emoji alone nothing is left, and that would stand in every name.
  const form = plainText ? 'plain_name' : '';
  return readConversations(
    `SELECT json FROM conversations
      WHERE active_at > 0
        AND (instr(${form}(name), $text) > 0 OR instr(${form}(profileName), $text) > 0)
      ORDER BY active_at DESC LIMIT $limit`,
    { text: plainText || text, limit: MAX_SEARCH_RESULTS },
  );
}
