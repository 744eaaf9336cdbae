/**
 * How rooms of social-group servers are named: for conversations by "publicChat:", the room's id, "@" and the server's
 * URL; for people, who join by it, by a complete address that ends in the server's key.
 */
import { log } from './log';

export const openGroupPrefixRegex = /^publicChat:/;

const LABEL = '[0-9a-zA-Z](?:[0-9a-zA-Z-]{0,61}[0-9a-zA-Z])?';
const SERVER_URL = `(?:https?://)?${LABEL}(?:\\.${LABEL})+(?::[1-9][0-9]{0,4})?`;
const ROOM_ID = '[0-9a-zA-Z_-]{1,64}';
/** Not anchored: finds such an id inside a longer text, too. */
const openGroupV2ConversationIdRegex = new RegExp(`publicChat:${ROOM_ID}@${SERVER_URL}`);
/** The address by which others join a room. */
export const openGroupV2CompleteURLRegex = new RegExp(
  `^${SERVER_URL}/${ROOM_ID}\\?public_key=[0-9a-fA-F]{64}$`,
);

export function isOpenGroupV2(conversationId: string): boolean {
  return openGroupV2ConversationIdRegex.test(conversationId);
}

export function getOpenGroupV2ConversationId(serverUrl: string, roomId: string): string {
  if (!new RegExp(`^${ROOM_ID}$`).test(roomId)) {
    throw new Error('getOpenGroupV2ConversationId: Invalid roomId');
  }
  if (!new RegExp(SERVER_URL).test(serverUrl)) {
    throw new Error('getOpenGroupV2ConversationId: Invalid serverUrl');
  }
  return `publicChat:${roomId}@${serverUrl}`;
}

export function getOpenGroupV2FromConversationId(conversationId: string): {
  serverUrl: string;
  roomId: string;
} {
  if (!isOpenGroupV2(conversationId)) {
    throw new Error('Not a v2 Social group convo id');
  }
  const [roomId = '', ...serverUrl] = conversationId.replace(openGroupPrefixRegex, '').split('@');
  return { roomId, serverUrl: serverUrl.join('@') };
}

export function getCompleteUrlFromRoom({
  serverUrl,
  roomId,
  serverPublicKey,
}: {
  readonly serverUrl?: string;
  readonly roomId?: string;
  readonly serverPublicKey?: string;
}): string {
  if (!serverUrl || !roomId || !serverPublicKey) {
    throw new Error('getCompleteUrlFromRoom needs serverPublicKey, roomid and serverUrl to be set');
  }
  return `${serverUrl}/${roomId}?public_key=${serverPublicKey}`;
}

/** Gives a server without a scheme one. */
export function prefixify(server: string, hasSSL = true): string {
  return /^https?:\/\//.test(server) ? server : `http${hasSSL ? 's' : ''}://${server}`;
}

/** Takes a complete address apart, however it was typed. Gives nothing when it is none. */
export function parseOpenGroupV2(
  completeUrl: string,
): { serverUrl: string; roomId: string; serverPublicKey: string } | undefined {
  const address = completeUrl.trim().toLowerCase();
  if (!openGroupV2CompleteURLRegex.test(address) || !URL.canParse(prefixify(address))) {
    log.error('Invalid Opengroup v2 join URL:', completeUrl);
    return undefined;
  }
  const { protocol, host, pathname, searchParams } = new URL(prefixify(address));
  return {
    serverUrl: `${protocol}//${host}`,
    roomId: pathname.slice(1),
    serverPublicKey: searchParams.get('public_key') ?? '',
  };
}
