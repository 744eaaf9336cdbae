/** The rooms of social-group servers that we joined. */
import type { OpenGroupV2Room, RoomChanges } from '../../data/records';
import { assertGlobalInstance, prepare } from './open-instance';
import { getRecord, getRecords, objectToJSON } from './stored-records';

export function saveV2OpenGroupRoom(room: OpenGroupV2Room): void {
  prepare(
    `INSERT OR REPLACE INTO openGroupRoomsV2 (serverUrl, roomId, conversationId, json)
      VALUES (?, ?, ?, ?)`,
  ).run(room.serverUrl, room.roomId, room.conversationId ?? null, objectToJSON(room));
}

/** In one step: several parts of the page know something new of a room at the same time. */
export function changeV2OpenGroupRooms(
  changes: readonly (readonly [conversationId: string, changes: RoomChanges])[],
): void {
  const change = prepare(
    'UPDATE openGroupRoomsV2 SET json = json_patch(json, ?) WHERE conversationId = ? AND json_valid(json)',
  );
  assertGlobalInstance().transaction(() => {
    for (const [conversationId, roomChanges] of changes) {
      change.run(objectToJSON(roomChanges), conversationId);
    }
  })();
}

export function getV2OpenGroupRoom(conversationId: string): OpenGroupV2Room | null {
  return getRecord('SELECT json FROM openGroupRoomsV2 WHERE conversationId = ?', conversationId);
}

export function getV2OpenGroupRoomByRoomId(
  serverUrl: string,
  roomId: string,
): OpenGroupV2Room | null {
  return getRecord(
    'SELECT json FROM openGroupRoomsV2 WHERE serverUrl = ? AND roomId = ?',
    serverUrl,
    roomId,
  );
}

export function getAllV2OpenGroupRooms(): OpenGroupV2Room[] {
  return getRecords('SELECT json FROM openGroupRoomsV2');
}

export function removeV2OpenGroupRoom(conversationId: string): void {
  prepare('DELETE FROM openGroupRoomsV2 WHERE conversationId = ?').run(conversationId);
}
