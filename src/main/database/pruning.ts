/** What every start deletes: old messages of large rooms, contacts that never were any, and swarms nobody polls. */
import type { StoredConversation } from '../../data/conversation-record';
import {
  getAllOpenGroupV2Conversations,
  removeConversation,
  updateConversation,
} from './conversations';
import { getItemById } from './items';
import {
  getMessagesCountByConversation,
  getMessagesCountBySender,
  getUnreadCountByConversation,
} from './messages';
import { renewFtsTable } from './migrations/full-text-index';
import { assertGlobalInstance, prepare } from './open-instance';

/** Smaller rooms keep all that they have. */
const maxMessagePerOpengroupConvo = 2000;
const SIX_MONTHS_MS = 6 * 30 * 24 * 60 * 60 * 1000;

/** Runs only once the user has chosen it. */
export function cleanUpOldOpengroups(): void {
  const ourNumber = getItemById('number_id')?.value;
  if (!ourNumber) {
    console.log('cleanUpOldOpengroups: ourNumber is not set');
    return;
  }
  const pruneSetting = getItemById('prune-setting')?.value;
  if (pruneSetting === undefined || pruneSetting === null) {
    console.log(
      'Prune settings is undefined, skipping cleanUpOldOpengroups but we will need to ask user',
    );
    return;
  }
  if (!pruneSetting) {
    console.log('Prune setting not enabled, skipping cleanUpOldOpengroups');
    return;
  }
  const rooms = getAllOpenGroupV2Conversations();
  if (rooms.length === 0) {
    console.log('cleanUpOldOpengroups: v2Convos is empty');
    return;
  }
  renewFtsTable(assertGlobalInstance(), () => {
    rooms.forEach(pruneRoom);
    removeInactiveContacts(String(ourNumber).split('.')[0] ?? '');
    cleanUpMessagesJson();
  });
}

function pruneRoom(room: StoredConversation): void {
  const oldCount = getMessagesCountByConversation(room.id);
  if (oldCount >= maxMessagePerOpengroupConvo) {
    const start = Date.now();
    const { changes } = prepare(
      'DELETE FROM messages WHERE conversationId = ? AND serverTimestamp <= ?',
    ).run(room.id, start - SIX_MONTHS_MS);
    console.log(
      `Cleaning ${changes} messages older than 6 months in public convo: ${room.id} took ${Date.now() - start}ms. ` +
        `Old message count: ${oldCount}, new message count: ${oldCount - changes}`,
    );
  }
  updateConversation({ ...room, unreadCount: getUnreadCountByConversation(room.id) });
}

/** A contact that we wrote to stays, though our message may be waiting still and none has come back. */
function removeInactiveContacts(ourPubkey: string): void {
  const ids = prepare<string>(
    `SELECT id FROM conversations
      WHERE type = 'private'
        AND (active_at IS NULL OR active_at = 0)
        AND id <> ?`,
  )
    .pluck()
    .all(ourPubkey)
    .filter(id => !getMessagesCountBySender({ source: id }) && !getMessagesCountByConversation(id));
  if (ids.length === 0) {
    return;
  }
  const start = Date.now();
  console.log(`Removing ${ids.length} completely inactive convos`);
  removeConversation(ids);
  console.log(
    `Removing of ${ids.length} completely inactive convos done in ${Date.now() - start}ms`,
  );
}

/** Fields that older versions stored with every message. */
function cleanUpMessagesJson(): void {
  console.log('cleanUpMessagesJson ');
  const start = Date.now();
  prepare(
    `UPDATE messages
      SET json = json_remove(json, '$.schemaVersion', '$.recipients', '$.decrypted_at', '$.sourceDevice')
      WHERE json_type(json, '$.schemaVersion') IS NOT NULL
        OR json_type(json, '$.recipients') IS NOT NULL
        OR json_type(json, '$.decrypted_at') IS NOT NULL
        OR json_type(json, '$.sourceDevice') IS NOT NULL`,
  ).run();
  console.log(`cleanUpMessagesJson took ${Date.now() - start}ms`);
}

export function cleanUpUnusedNodeForKeyEntries(): void {
  const start = Date.now();
  const { changes } = prepare(
    `DELETE FROM nodesForPubkey
      WHERE pubkey NOT IN (SELECT id FROM conversations WHERE id NOT LIKE 'publicChat:1@%')`,
  ).run();
  if (changes > 0) {
    console.log(`Removing of ${changes} unused swarms took ${Date.now() - start}ms`);
  }
}
