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
  await write(() => channels.saveV2OpenGroupRoom(room));
}

const removeV2OpenGroupRoom = (conversationId: string) =>
  write(() => channels.removeV2OpenGroupRoom(conversationId));

let changes: [conversationId: string, changes: RoomChanges][] = [];
let saving: Promise<void> | undefined;

/** A poll brings news of all rooms at once. They are stored together, since each step waits for the disk. */
function changeV2OpenGroupRoom(conversationId: string, roomChanges: RoomChanges): Promise<void> {
  changes.push([conversationId, roomChanges]);
  saving ??= Promise.resolve().then(() => {
    const job = write(() => channels.changeV2OpenGroupRooms(changes));
    changes = [];
    saving = undefined;
    return job;
  });
  return saving;
}

type Rooms = ReadonlyMap<string, OpenGroupV2Room>;

/** Every poll reads them, and hardly any finds them changed. */
let rooms: Promise<Rooms> | undefined;

/** By conversation id. */
function getAllV2OpenGroupRooms(): Promise<Rooms> {
  rooms ??= load().catch(error => {
    rooms = undefined;
    throw error;
  });
  return rooms;
}

async function load(): Promise<Rooms> {
  const records = await channels.getAllV2OpenGroupRooms();
  return new Map(
    records.flatMap(room => (room.conversationId ? [[room.conversationId, room]] : [])),
  );
}

/** The database does its jobs in order: whoever reads from now on finds what this one wrote. */
function write<Result>(job: () => Result): Result {
  rooms = undefined;
  return job();
}

export const OpenGroupData = {
  opengroupRoomsLoad: getAllV2OpenGroupRooms,
  getV2OpenGroupRoom,
  getV2OpenGroupRoomByRoomId,
  saveV2OpenGroupRoom,
  changeV2OpenGroupRoom,
  removeV2OpenGroupRoom,
  getAllV2OpenGroupRooms,
};
