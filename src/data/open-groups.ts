/** The stored records of rooms on social-group servers. */
import { isOpenGroupV2 } from '../core/room-id';
import { channels } from './channel';
import type { OpenGroupV2Room, RoomChanges } from './records';

async function getV2OpenGroupRoom(conversationId: string): Promise<OpenGroupV2Room | null> {
  if (!isOpenGroupV2(conversationId)) {
    throw new Error(`getV2OpenGroupRoom: this is not a valid v2 id: ${conversationId}`);
  }
  return channels.getV2OpenGroupRoom(conversationId);
}

async function getV2OpenGroupRoomByRoomId({
  serverUrl,
  roomId,
}: {
  readonly serverUrl: string;
  readonly roomId: string;
}): Promise<OpenGroupV2Room | null> {
  return channels.getV2OpenGroupRoomByRoomId(serverUrl, roomId);
}

async function saveV2OpenGroupRoom(room: OpenGroupV2Room): Promise<void> {
  if (!room.conversationId || !room.roomId || !room.serverUrl || !room.serverPublicKey) {
    throw new Error('Cannot save v2 room, invalid data');
  }
  await channels.saveV2OpenGroupRoom(room);
}

let changes: [conversationId: string, changes: RoomChanges][] = [];
let saving: Promise<void> | undefined;

/** A poll brings news of all rooms at once. They are stored together, since each step waits for the disk. */
function changeV2OpenGroupRoom(conversationId: string, roomChanges: RoomChanges): Promise<void> {
  changes.push([conversationId, roomChanges]);
  saving ??= Promise.resolve().then(() => {
    const job = channels.changeV2OpenGroupRooms(changes);
    changes = [];
    saving = undefined;
    return job;
  });
  return saving;
}

/** By conversation id. */
async function getAllV2OpenGroupRooms(): Promise<Map<string, OpenGroupV2Room>> {
  const byConversationId = new Map<string, OpenGroupV2Room>();
  for (const room of await channels.getAllV2OpenGroupRooms()) {
    if (room.conversationId) {
      byConversationId.set(room.conversationId, room);
    }
  }
  return byConversationId;
}

/** As they were when the main window started. */
let rooms: readonly OpenGroupV2Room[] | undefined;

async function opengroupRoomsLoad(): Promise<void> {
  if (!rooms) {
    rooms = [...(await getAllV2OpenGroupRooms()).values()];
  }
}

export const OpenGroupData = {
  opengroupRoomsLoad,
  getV2OpenGroupRoom,
  getV2OpenGroupRoomByRoomId,
  saveV2OpenGroupRoom,
  changeV2OpenGroupRoom,
  removeV2OpenGroupRoom: channels.removeV2OpenGroupRoom,
  getAllV2OpenGroupRooms,
};
