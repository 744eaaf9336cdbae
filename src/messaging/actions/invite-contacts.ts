/** Brings contacts into a group. */
import { VALIDATION } from '../../core/constants';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { ToastUtils } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { getCompleteUrlForV2ConvoId } from './copy-id';
import { changeMembers } from './secret-groups';

export async function inviteContacts(groupId: string, ids: readonly string[]): Promise<void> {
  const group = getConversationController().getOrThrow(groupId);
  if (ids.length > 0) {
    await (group.isPublic() ? submitForOpenGroup : submitForClosedGroup)(group, ids);
  }
}

/** Makes them members, unless there would be too many. */
async function submitForClosedGroup(
  group: ConversationModel,
  ids: readonly string[],
): Promise<void> {
  const { members, zombies } = group.attributes;
  if (ids.every(id => members.includes(id))) {
    return;
  }
  if (new Set([...members, ...zombies, ...ids]).size > VALIDATION.CLOSED_GROUP_SIZE_LIMIT) {
    ToastUtils.pushTooManyMembers();
    return;
  }
  await changeMembers(group, [...new Set([...members, ...ids, getOurPubKeyStrFromCache()])]);
}

/** Sends each of them a message that lets them join the room. */
async function submitForOpenGroup(room: ConversationModel, ids: readonly string[]): Promise<void> {
  const url = await getCompleteUrlForV2ConvoId(room.id);
  if (!url) {
    log.error('submitForOpenGroup group not found', room.idForLogging());
    ToastUtils.pushToastError('invitationsFailed', i18n('invitationsFailed'));
    return;
  }
  const groupInvitation = { url, name: room.getName() ?? i18n('unknown') };
  await Promise.all(
    ids.map(async id => {
      const contact = await getConversationController().getOrCreateAndWait(id, 'private');
      await contact.sendMessage({ body: '', groupInvitation });
    }),
  );
}
