/** The picture of a room: all members see the one that lies on its server. */
import { fromUInt8ArrayToBase64 } from '../../core/encoding';
import { log } from '../../core/log';
import { sha256 } from '../../core/sha256';
import { callUtilsWorker } from '../../core/worker/bridge';
import { OpenGroupData } from '../../data/open-groups';
import { storeAvatar } from '../attachments/avatars';
import { downloadDataFromOpenGroupV2 } from '../attachments/download';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { getSourceOf } from '../conversations/whose-turn';
import { uploadImageForRoomOpenGroupV2 } from './room-calls';

/** Of the text that comes from the server, not of the picture in it. */
export const hashRoomPicture = (base64: string): string => sha256(base64);

export async function setRoomPicture(
  conversation: ConversationModel,
  base64: string,
  name?: string,
): Promise<void> {
  const data = await callUtilsWorker('fromBase64ToArrayBuffer', base64);
  await conversation.setMivraProfile({
    displayName: name || conversation.get('name') || i18n('unknown'),
    avatar: await storeAvatar(data, getSourceOf(conversation.id)),
    avatarHash: hashRoomPicture(base64),
  });
}

/** Without a picture nothing changes, the name neither. Gives false when the server does not take the picture. */
export async function initiateOpenGroupUpdate(
  groupId: string,
  groupName: string,
  { objectUrl }: { readonly objectUrl?: string | null },
): Promise<boolean> {
  const conversation = getConversationController().get(groupId);
  if (!conversation?.isOpenGroupV2()) {
    throw new Error('Only opengroupv2 are supported');
  }
  if (!objectUrl) {
    return true;
  }
  try {
    const picture = new Uint8Array(await (await fetch(objectUrl)).arrayBuffer());
    const room = await OpenGroupData.getV2OpenGroupRoom(groupId);
    const uploaded = room && (await uploadImageForRoomOpenGroupV2(picture, room));
    if (!uploaded) {
      log.warn('File opengroupv2 upload failed');
      return false;
    }
    const stored = await downloadDataFromOpenGroupV2(new URL(uploaded.fileUrl).pathname, room);
    await setRoomPicture(conversation, fromUInt8ArrayToBase64(stored), groupName);
    return true;
  } catch (error) {
    log.error('The picture of a room could not be changed:', error);
    return false;
  }
}
