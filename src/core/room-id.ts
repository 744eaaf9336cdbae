/** Conversation ids of rooms on social-group servers: "publicChat:", the room's id, "@" and the server's URL. */

export const openGroupPrefixRegex = /^publicChat:/;

const LABEL = '[0-9a-zA-Z](?:[0-9a-zA-Z-]{0,61}[0-9a-zA-Z])?';
const SERVER_URL = `(?:https?://)?${LABEL}(?:\\.${LABEL})+(?::[1-9][0-9]{0,4})?`;
const ROOM_ID = '[0-9a-zA-Z_-]{1,64}';
/** Not anchored: finds such an id inside a longer text, too. */
export const openGroupV2ConversationIdRegex = new RegExp(`publicChat:${ROOM_ID}@${SERVER_URL}`);
/** The address by which others join a room. */
export const openGroupV2CompleteURLRegex = new RegExp(
  `^${SERVER_URL}/${ROOM_ID}\\?public_key=[0-9a-fA-F]{64}$`,
);

export function isOpenGroupV2(conversationId: string): boolean {
  return openGroupV2ConversationIdRegex.test(conversationId);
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
