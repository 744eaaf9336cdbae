/** Copies what others need to find a conversation: the id of an account or group, the address of a room. */
import { log } from '../../core/log';
import { getCompleteUrlFromRoom, isOpenGroupV2, openGroupPrefixRegex } from '../../core/room-id';
import { OpenGroupData } from '../../data/open-groups';
import { copyBodyToClipboard } from './copy-text';

export async function copyPublicKeyByConvoId(conversationId: string): Promise<void> {
  const text = await getTextToCopy(conversationId);
  if (!text) {
    log.warn('copy to pubkey no roomInfo');
    return;
  }
  await copyBodyToClipboard(text);
}

async function getTextToCopy(conversationId: string): Promise<string | undefined> {
  if (isOpenGroupV2(conversationId)) {
    return getCompleteUrlForV2ConvoId(conversationId);
  }
  return openGroupPrefixRegex.test(conversationId)
    ? conversationId.slice(conversationId.indexOf('@') + 1)
    : conversationId;
}

/** Gives nothing for other conversations, and for a room that is not known. */
export async function getCompleteUrlForV2ConvoId(
  conversationId: string,
): Promise<string | undefined> {
  const room =
    isOpenGroupV2(conversationId) && (await OpenGroupData.getV2OpenGroupRoom(conversationId));
  return room ? getCompleteUrlFromRoom(room) : undefined;
}
