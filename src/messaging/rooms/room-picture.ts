/** The picture of a room: all members see the one that lies on its server. */
import { log } from '../../core/log';
import { sha256 } from '../../core/sha256';
import { callUtilsWorker } from '../../core/worker/bridge';
import { OpenGroupData } from '../../data/open-groups';
import { storeAvatar } from '../attachments/avatars';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { downloadPreviewOpenGroupV2, uploadImageForRoomOpenGroupV2 } from './room-calls';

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
    avatar: await storeAvatar(data),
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
    if (!room || !(await uploadImageForRoomOpenGroupV2(picture, room))) {
      log.warn('File opengroupv2 upload failed');
      return false;
    }
    const stored = await downloadPreviewOpenGroupV2(room);
    if (!stored) {
      throw new Error('The server does not give back the picture');
    }
    await setRoomPicture(conversation, stored, groupName);
    return true;
  } catch (error) {
    log.error('The picture of a room could not be changed:', error);
    return false;
  }
}
