/** All that we ask a room's server for, but for messages. Calls give false, or nothing, when the server refuses. */
import { MAX_RECEIVED_NAME_LENGTH } from '../../core/constants';
import { log } from '../../core/log';
import type { PubKey } from '../../core/pubkey';
import { cleanName } from '../../core/received-text';
import { callUtilsWorker } from '../../core/worker/bridge';
import { spare } from '../../core/worker/transfer';
import type { OnionReply } from '../../network/onion-requests';
import type { RemoteFile, RoomLocation } from '../attachments/surroundings';
import { findRefusal } from './refusals';
import {
  type OpenGroupRoomRef,
  type OpenGroupV2Request,
  parseStatusCodeFromOnionRequest,
  sendRoomRequest,
} from './room-request';
import { sendRoomRequestAsMember } from './room-token';

/** A room as its server describes it. */
export interface OpenGroupV2RoomInfo {
  readonly id: string;
  readonly name: string;
  readonly imageId?: string;
}

const isOk = (reply: OnionReply | undefined) => parseStatusCodeFromOnionRequest(reply) === 200;

const succeeds = async (request: OpenGroupV2Request): Promise<boolean> =>
  isOk(await sendRoomRequestAsMember(request));

export async function openGroupV2GetRoomInfo(
  room: OpenGroupRoomRef,
): Promise<OpenGroupV2RoomInfo | undefined> {
  const reply = await sendRoomRequest({ method: 'GET', endpoint: `rooms/${room.roomId}`, room });
  const info = readRoomInfo(reply?.room);
  if (!info) {
    log.warn('getRoominfo Parsing failed');
  }
  return info;
}

export async function getAllRoomInfos(
  room: OpenGroupRoomRef,
): Promise<OpenGroupV2RoomInfo[] | undefined> {
  const reply = await sendRoomRequest({ method: 'GET', endpoint: 'rooms', room });
  if (!isOk(reply)) {
    log.warn('getAllRoomInfos failed invalid status code');
    return undefined;
  }
  const rooms: unknown[] = Array.isArray(reply?.rooms) ? reply.rooms : [];
  return rooms.map(readRoomInfo).filter(info => info !== undefined);
}

function readRoomInfo(description: unknown): OpenGroupV2RoomInfo | undefined {
  const { id, name, image_id: imageId } = (description ?? {}) as Record<string, unknown>;
  // All that is stored of a room is read at each poll.
  const isTooLong = [name, imageId].some(text => String(text).length > MAX_RECEIVED_NAME_LENGTH);
  if (!id || !name || isTooLong) {
    return undefined;
  }
  return {
    id: String(id),
    name: cleanName(String(name)),
    ...(imageId ? { imageId: String(imageId) } : {}),
  };
}

/** Gives nothing when nobody is there, too. */
export async function getMemberCount(room: RoomLocation): Promise<number | undefined> {
  const reply = await sendRoomRequestAsMember({ method: 'GET', endpoint: 'member_count', room });
  const count = isOk(reply) && reply?.member_count;
  if (!count) {
    log.warn('getMemberCount failed for', room.roomId);
  }
  return Number(count) || undefined;
}

/** The messages of a banned account stay unless all of them are to go. */
export const banUser = ({ key }: PubKey, room: RoomLocation, deleteAllMessages: boolean) =>
  succeeds({
    method: 'POST',
    endpoint: deleteAllMessages ? 'ban_and_delete_all' : 'block_list',
    room,
    queryParams: { public_key: key },
  });

export const unbanUser = ({ key }: PubKey, room: RoomLocation) =>
  succeeds({ method: 'DELETE', endpoint: `block_list/${key}`, room });

export const addModerator = ({ key }: PubKey, room: RoomLocation) =>
  succeeds({
    method: 'POST',
    endpoint: 'moderators',
    room,
    queryParams: { public_key: key, room_id: room.roomId },
  });

export const removeModerator = ({ key }: PubKey, room: RoomLocation) =>
  succeeds({ method: 'DELETE', endpoint: `moderators/${key}`, room });

/** Gives true once the server has deleted all of them. */
export const deleteMessageByServerIds = (ids: readonly number[], room: RoomLocation) =>
  succeeds({ method: 'POST', endpoint: 'delete_messages', room, queryParams: { ids } });

export async function downloadFileOpenGroupV2(
  fileId: string,
  room: RoomLocation,
): Promise<Uint8Array | undefined> {
  if (!fileId) {
    log.warn('downloadFileOpenGroupV2: FileId cannot be unset. returning null');
    return undefined;
  }
  const request = { method: 'GET', endpoint: `files/${fileId}`, room } as const;
  return readContent(await sendRoomRequestAsMember(request));
}

/** By the path of an address that the room's server gave. Only for what everybody may see. */
export async function downloadFileOpenGroupV2ByUrl(
  path: string,
  room: OpenGroupRoomRef,
): Promise<Uint8Array | undefined> {
  const endpoint = path.replace(/^\//, '');
  return readContent(await sendRoomRequest({ method: 'GET', endpoint, room }));
}

/** The room's picture as it comes: in base64. Everybody may see it. */
export async function downloadPreviewOpenGroupV2(
  room: OpenGroupRoomRef,
): Promise<string | undefined> {
  const endpoint = `rooms/${room.roomId}/image`;
  return readFile(await sendRoomRequest({ method: 'GET', endpoint, room }));
}

const readFile = (reply: OnionReply | undefined): string | undefined =>
  isOk(reply) && reply?.result ? String(reply.result) : undefined;

async function readContent(reply: OnionReply | undefined): Promise<Uint8Array | undefined> {
  const file = readFile(reply);
  return file ? callUtilsWorker('fromBase64ToArrayBuffer', file) : undefined;
}

/** Takes the bytes over. It is the user's, who hears why the room does not want it. */
export async function uploadFileOpenGroupV2(
  content: Uint8Array,
  room: RoomLocation,
): Promise<RemoteFile | undefined> {
  if (content.length === 0) {
    return undefined;
  }
  const reply = await upload(content, 'files', room);
  const fileId = readFile(reply);
  if (!fileId) {
    findRefusal(parseStatusCodeFromOnionRequest(reply))?.show();
    return undefined;
  }
  return { fileId, fileUrl: `${room.serverUrl}/${room.roomId}/files/${fileId}` };
}

/** Takes the bytes over. */
export async function uploadImageForRoomOpenGroupV2(
  content: Uint8Array,
  room: RoomLocation,
): Promise<Pick<RemoteFile, 'fileUrl'> | undefined> {
  const endpoint = `rooms/${room.roomId}/image`;
  const isStored = content.length > 0 && isOk(await upload(content, endpoint, room));
  return isStored ? { fileUrl: `${room.serverUrl}/${endpoint}` } : undefined;
}

async function upload(
  content: Uint8Array,
  endpoint: string,
  room: RoomLocation,
): Promise<OnionReply | undefined> {
  const file = await callUtilsWorker('arrayBufferToStringBase64', spare(content));
  return sendRoomRequestAsMember({ method: 'POST', endpoint, room, queryParams: { file } });
}
