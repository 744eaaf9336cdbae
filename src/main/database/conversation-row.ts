/** How a conversation record is written back to its row: the whole record, and the columns that queries use. */
import type { StoredConversation } from '../../data/conversation-record';
import { assertGlobalInstanceOrInstance, type Connection, prepare } from './open-instance';
import { objectToJSON } from './record-text';

/** Migrations meet records that lack even the type. */
export type ConversationRecord = Pick<StoredConversation, 'id'> & Partial<StoredConversation>;

export function conversationColumns(record: ConversationRecord) {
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
