/**
 * The dialog of each slot in the store. A dialog lies above those that stand before it here, so that a confirmation
 * covers the dialog that asks for it.
 */
import type { ComponentType } from 'react';
import type { Closable, ModalState } from '../../state/modals';
import { AboutVynDialog } from '../dialogs/AboutVynDialog';
import { AddModeratorsDialog } from '../dialogs/AddModeratorsDialog';
import { AdminLeaveClosedGroupDialog } from '../dialogs/AdminLeaveClosedGroupDialog';
import { BanOrUnBanUserDialog } from '../dialogs/BanOrUnBanUserDialog';
import { CommunityGuidelinesDialog } from '../dialogs/CommunityGuidelinesDialog';
import { DeleteAccountModal } from '../dialogs/DeleteAccountModal';
import { EditGroupDialog } from '../dialogs/EditGroupDialog';
import { EditProfileDialog } from '../dialogs/EditProfileDialog';
import { InviteContactsDialog } from '../dialogs/InviteContactsDialog';
import { MivraConfirm } from '../dialogs/MivraConfirm';
import { MivraNicknameDialog } from '../dialogs/MivraNicknameDialog';
import { MivraPasswordDialog } from '../dialogs/MivraPasswordDialog';
import { MivraSeedModal } from '../dialogs/MivraSeedModal';
import { MivraSettingMiniModal } from '../dialogs/MivraSettingMiniModal';
import { MivraUpdateInstruntion } from '../dialogs/MivraUpdateInstruntion';
import { OnionPathModal } from '../dialogs/OnionPathModal';
import { RemoveModeratorsDialog } from '../dialogs/RemoveModeratorsDialog';
import { UpdateGroupMembersDialog } from '../dialogs/UpdateGroupMembersDialog';
import { UserDetailsDialog } from '../dialogs/UserDetailsDialog';
import { VynLinkDialog } from '../dialogs/VynLinkDialog';
import { MessageMoreInfoModal } from '../timeline/details/MessageMoreInfoModal';

/** Not here: `reactListModalState`, whose list the conversation screen draws. */
export const DIALOG_ORDER = [
  'banOrUnbanUserModal',
  'inviteContactModal',
  'addModeratorsModal',
  'removeModeratorsModal',
  'groupMembersModal',
  'groupNameModal',
  'userDetailsModal',
  'nickNameModal',
  'editProfileModal',
  'vynLinkModal',
  'onionPathModal',
  'recoveryPhraseModal',
  'adminLeaveClosedGroup',
  'mivraPasswordModal',
  'deleteAccountModal',
  'confirmModal',
  'SettingMiniModal',
  'MivraUpdateInstruntion',
  'aboutVynModal',
  'messageMoreInfo',
  'communityGuidelinesModal',
] as const satisfies readonly (keyof ModalState)[];

/** Each gets its slot's value as properties, and `onClose`. */
type Dialogs = {
  readonly [Slot in (typeof DIALOG_ORDER)[number]]: ComponentType<
    NonNullable<ModalState[Slot]> & Closable
  >;
};

export const dialogs: Dialogs = {
  banOrUnbanUserModal: BanOrUnBanUserDialog,
  inviteContactModal: InviteContactsDialog,
  addModeratorsModal: AddModeratorsDialog,
  removeModeratorsModal: RemoveModeratorsDialog,
  groupMembersModal: UpdateGroupMembersDialog,
  groupNameModal: EditGroupDialog,
  adminLeaveClosedGroup: AdminLeaveClosedGroupDialog,
  confirmModal: MivraConfirm,
  userDetailsModal: UserDetailsDialog,
  nickNameModal: MivraNicknameDialog,
  mivraPasswordModal: MivraPasswordDialog,
  editProfileModal: EditProfileDialog,
  vynLinkModal: VynLinkDialog,
  aboutVynModal: AboutVynDialog,
  communityGuidelinesModal: CommunityGuidelinesDialog,
  deleteAccountModal: DeleteAccountModal,
  MivraUpdateInstruntion: MivraUpdateInstruntion,
  messageMoreInfo: MessageMoreInfoModal,
  onionPathModal: OnionPathModal,
  recoveryPhraseModal: MivraSeedModal,
  SettingMiniModal: MivraSettingMiniModal,
};
