/** Requests to the servers of social groups. Whoever needs a room's token gets it from `room-token`. */
import { hasNetwork } from '../../core/page-globals';
import { AbortRetryError } from '../../core/retry';
import { OpenGroupData } from '../../data/open-groups';
import type { OnionReply } from '../../network/onion-requests';
import { sendViaOnionToNonSnode } from '../../network/server-requests';
import type { RoomLocation } from '../attachments/surroundings';

export interface OpenGroupRoomRef extends RoomLocation {
  /** Needed only while we don't have a record of the room. */
  readonly serverPublicKey?: string;
}

export interface OpenGroupV2Request {
  readonly method: 'GET' | 'POST' | 'DELETE';
  /** Without a leading slash. */
  readonly endpoint: string;
  readonly room: OpenGroupRoomRef;
  /** The query of a GET, the JSON body of all others. */
  readonly queryParams?: Readonly<Record<string, unknown>>;
  readonly headers?: Readonly<Record<string, string>>;
  /** For what must not be done twice: an unanswered request is not repeated. */
  readonly isOnce?: boolean;
}

/** Gives the server's reply, or nothing when none came. The caller looks at its status. */
export async function sendRoomRequest({
  method,
  endpoint,
  room,
  queryParams,
  headers,
  isOnce,
}: OpenGroupV2Request): Promise<OnionReply | undefined> {
  const url = buildUrl(room, endpoint, method === 'GET' ? queryParams : undefined);
  if (!hasNetwork()) {
    throw new AbortRetryError('Network is not available');
  }
  const reply = await sendViaOnionToNonSnode(
    await getDestinationPubKey(room),
    url,
    {
      method,
      headers: { ...headers, Room: room.roomId },
      body: method === 'GET' || !queryParams ? '' : JSON.stringify(queryParams),
    },
    { noJson: true, isOnce },
  );
  return reply?.result;
}

/** All that we ask for by a query are ids and plain words, which need no escapes. */
function buildUrl({ serverUrl }: RoomLocation, endpoint: string, query: object = {}): URL {
  const pairs = Object.entries(query).map(([name, value]) => `${name}=${value}`);
  const text = `${serverUrl}/${endpoint}${pairs.length > 0 ? `?${pairs.join('&')}` : ''}`;
  if (!URL.canParse(text)) {
    throw new Error('Invalid request');
  }
  return new URL(text);
}

async function getDestinationPubKey(room: OpenGroupRoomRef): Promise<string> {
  const publicKey =
    room.serverPublicKey ?? (await OpenGroupData.getV2OpenGroupRoomByRoomId(room))?.serverPublicKey;
  if (!publicKey) {
    throw new Error('PublicKey not found for this server.');
  }
  return publicKey;
}

/** A status of 0 is none. */
export const parseStatusCodeFromOnionRequest = (reply: OnionReply | undefined) =>
  reply?.status_code || undefined;
