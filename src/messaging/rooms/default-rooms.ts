/** The rooms that the default server offers to everybody. */
import { log } from '../../core/log';
import { allowOnlyOneAtATime } from '../../core/promises';
import { getCompleteUrlFromRoom } from '../../core/room-id';
import {
  type JoinableRoomRecord,
  updateDefaultRooms,
  updateDefaultRoomsInProgress,
} from '../../state/default-rooms';
import { getAllRoomInfos } from './room-calls';
import { roomsSurroundings } from './surroundings';

/** Every request names a room, even one about all of them. */
const DEFAULT_ROOM_ID = 'main';

export async function loadDefaultRooms(): Promise<void> {
  globalThis.inboxStore?.dispatch(updateDefaultRoomsInProgress(true));
  const rooms = await allowOnlyOneAtATime('loadDefaultRoomsSingle', fetchDefaultRooms);
  globalThis.inboxStore?.dispatch(updateDefaultRoomsInProgress(false));
  globalThis.inboxStore?.dispatch(updateDefaultRooms(rooms));
}

async function fetchDefaultRooms(): Promise<JoinableRoomRecord[]> {
  const { url: serverUrl, publicKey: serverPublicKey } = roomsSurroundings.get().defaultServer;
  try {
    const server = { serverUrl, serverPublicKey };
    const rooms = (await getAllRoomInfos({ ...server, roomId: DEFAULT_ROOM_ID })) ?? [];
    return rooms.map(room => ({
      ...room,
      completeUrl: getCompleteUrlFromRoom({ ...server, roomId: room.id }),
    }));
  } catch (error) {
    log.warn('loadDefaultRooms failed', error);
    return [];
  }
}
