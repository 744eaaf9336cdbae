/** What can be done with a group as a whole. */
import { escapeHtml } from '../../core/escape-html';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { askToConfirm } from '../../state/confirmation';
import { MivraButtonColor } from '../../state/look';
import {
  adminLeaveClosedGroup,
  type ConfirmModalProps,
  updateGroupMembersModal,
  updateGroupNameModal,
} from '../../state/modals';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { noteDeletedByUser } from '../conversations/deleted-by-user';
import { tellUnlessDeleted } from './delete-messages';
import { leaveSecretGroup } from './secret-groups';

export async function showUpdateGroupNameByConvoId(conversationId: string): Promise<void> {
  await createContactsOfMembers(conversationId);
  globalThis.inboxStore?.dispatch(updateGroupNameModal({ conversationId }));
}

export async function showUpdateGroupMembersByConvoId(conversationId: string): Promise<void> {
  await createContactsOfMembers(conversationId);
  globalThis.inboxStore?.dispatch(updateGroupMembersModal({ conversationId }));
}

/** Their names and pictures belong to conversations. */
async function createContactsOfMembers(conversationId: string): Promise<void> {
  const conversation = getConversationController().getOrThrow(conversationId);
  if (conversation.isMediumGroup()) {
    await Promise.all(
      conversation
        .get('members')
        .map(id => getConversationController().getOrCreateAndWait(id, 'private')),
    );
  }
}

/** Asks first. An admin gets a dialog that tells what leaving means for the others. */
export function showLeaveGroupByConvoId(conversationId: string): void {
  askAboutGroup(conversationId, group => ({
    title: i18n('leaveGroup'),
    message: i18n('leaveGroupConfirmation', getSafeName(group)),
    okTheme: MivraButtonColor.Danger,
    iconShow: true,
    picture: 'leaveGroup',
    onClickOk: () => leaveSecretGroup(conversationId),
  }));
}

/** Asks first, like leaving. */
export function deleteGroupByConvoId(conversationId: string): void {
  askAboutGroup(conversationId, group => ({
    conversationId,
    title: i18n('editMenuDeleteGroup'),
    message: `Are you sure you want to delete this group,${getSafeName(group)}?`,
    okText: i18n('delete'),
    okTheme: MivraButtonColor.Danger,
    onClickOk: async () => {
      await noteDeletedByUser(conversationId);
      await tellUnlessDeleted(getConversationController().deleteContact(conversationId));
    },
  }));
}

function askAboutGroup(
  conversationId: string,
  getQuestion: (group: ConversationModel) => ConfirmModalProps,
): void {
  const conversation = getConversationController().get(conversationId);
  if (!conversation?.isGroup()) {
    throw new Error('showLeaveGroupDialog() called with a non group convo.');
  }
  const isOver = conversation.get('left') || conversation.get('isKickedFromGroup');
  const weAreAdmin = conversation.isAdmin(getOurPubKeyStrFromCache());
  if (conversation.isMediumGroup() && weAreAdmin && !isOver) {
    globalThis.inboxStore?.dispatch(adminLeaveClosedGroup({ conversationId }));
  } else {
    askToConfirm(getQuestion(conversation));
  }
}

/** Dialogs take markup. */
const getSafeName = (group: ConversationModel): string => escapeHtml(group.getName() ?? group.id);
