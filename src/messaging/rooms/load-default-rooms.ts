/** The rooms that the default server offers to everybody. */
import { fromUInt8ArrayToBase64 } from '../../core/encoding';
import { log } from '../../core/log';
import { allowOnlyOneAtATime } from '../../core/promises';
import { getCompleteUrlFromRoom, parseOpenGroupV2 } from '../../core/room-id';
import { callUtilsWorker } from '../../core/worker/bridge';
import {
  type JoinableRoomRecord,
  updateDefaultBase64RoomData,
  updateDefaultRooms,
  updateDefaultRoomsInProgress,
} from '../../state/default-rooms';
import { autoScaleForIncomingAvatar } from '../attachments/scaling';
import { downloadPreviewOpenGroupV2, getAllRoomInfos } from './room-calls';
import type { OpenGroupRoomRef } from './room-request';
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

/** A room without a picture is asked again the next time that it shows. */
export async function loadDefaultRoomPicture({
  id,
  completeUrl,
  base64Data,
}: JoinableRoomRecord): Promise<void> {
  const room = base64Data ? undefined : parseOpenGroupV2(completeUrl);
  if (!room) {
    return;
  }
  const picture = await allowOnlyOneAtATime(`downloadPreviewOpenGroupV2${completeUrl}`, () =>
    fetchPicture(room),
  ).catch(error => log.warn('downloadPreviewOpenGroupV2 failed', error));
  globalThis.inboxStore?.dispatch(
    updateDefaultBase64RoomData({ roomId: id, base64Data: picture || '' }),
  );
}

/** As small as it is shown. */
async function fetchPicture(room: OpenGroupRoomRef): Promise<string | undefined> {
  const base64 = await downloadPreviewOpenGroupV2(room);
  if (!base64) {
    return undefined;
  }
  const picture = await callUtilsWorker('fromBase64ToArrayBuffer', base64);
  const { blob } = await autoScaleForIncomingAvatar(picture, {
    person: room.serverUrl,
    writer: room.roomId,
  });
  return fromUInt8ArrayToBase64(new Uint8Array(await blob.arrayBuffer()));
}
