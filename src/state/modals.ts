/**
 * The dialogs of the main window. Each has a slot: its parameters while it shows, else null. Whoever wants a dialog
 * dispatches its action with the parameters. The place that shows it tells it how to close.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { ReactNode } from 'react';
import type { IconSize, MivraButtonColor, MivraIconType } from './look';
import type { PropsForMessageDetail } from './message-props';

export interface ConfirmModalProps {
  /** Without a title the dialog has no header. */
  readonly title?: string;
  /** HTML, which the dialog sanitises. */
  readonly message?: string;
  /** Smaller, below the message; HTML as well. */
  readonly messageSub?: string;

  readonly okText?: string;
  readonly okTheme?: MivraButtonColor;
  readonly okIcon?: ButtonIcon;
  /** The dialog is busy until it ends. */
  readonly onClickOk?: () => unknown;
  /** True unless said otherwise: the dialog closes once `onClickOk` has ended. */
  readonly closeAfterInput?: boolean;
  /** Of the OK button. */
  readonly btndisable?: boolean;
  /** Nobody expects it: the user may press Enter for what they write or send, and that answers nothing. */
  readonly isUnasked?: boolean;

  readonly cancelText?: string;
  readonly closeTheme?: MivraButtonColor;
  readonly cancelIcon?: ButtonIcon;
  readonly hideCancel?: boolean;
  readonly onClickCancel?: () => unknown;
  /** Runs on Cancel too, after `onClickCancel`. On Escape and on the exit icon it has to close the dialog itself. */
  readonly onClickClose?: () => unknown;
  readonly showExitIcon?: boolean;

  /** Shows the tile before the words, with what the next ones say. */
  readonly iconShow?: boolean;
  readonly mivraIcon?: MivraIconType;
  readonly iconSize?: IconSize;
  /** In its place, where no icon will do. Code below the screens names a `picture`. */
  readonly customIcon?: ReactNode;
  readonly picture?: 'declineRequest' | 'leaveGroup';
  /** Whom the question is about: the name stands above the message, the picture in a tile that has no other. */
  readonly conversationId?: string;

  /** Only a switch reads it, which asks before it acts when it is set. */
  readonly shouldShowConfirm?: boolean;
}

interface ButtonIcon {
  readonly icon: MivraIconType;
  /** Pixels. */
  readonly size: number;
}

export interface OfConversation {
  readonly conversationId: string;
}

/** Of a dialog that needs to know nothing. */
type NoParameters = Readonly<Record<string, never>>;

export interface BanOrUnbanUserParameters extends OfConversation {
  readonly banType: 'ban' | 'unban';
  /** The dialog asks for it when it is missing. */
  readonly pubkey?: string;
}

export interface UserDetailsParameters extends OfConversation {
  readonly userName: string;
  readonly authorAvatarPath: string | null;
}

export interface PasswordParameters {
  readonly passwordAction: 'set' | 'change' | 'remove';
  /** Runs once it is done. */
  readonly onOk: () => unknown;
}

export interface OptionPickerParameters {
  readonly headerName: string;
  readonly content: readonly string[];
  readonly selectedItem?: string;
  readonly onClick: (item: string) => unknown;
}

export interface ReactionParameters {
  /** The emoji. */
  readonly reaction: string;
  readonly messageId: string;
}

/** What the place that shows a dialog gives it beside its parameters. */
export interface Closable {
  readonly onClose: () => void;
}

interface ModalParameters {
  confirmModal: ConfirmModalProps;
  inviteContactModal: OfConversation;
  addModeratorsModal: OfConversation;
  removeModeratorsModal: OfConversation;
  banOrUnbanUserModal: BanOrUnbanUserParameters;
  groupNameModal: OfConversation;
  groupMembersModal: OfConversation;
  userDetailsModal: UserDetailsParameters;
  nickNameModal: OfConversation;
  editProfileModal: NoParameters;
  vynLinkModal: NoParameters;
  onionPathModal: NoParameters;
  recoveryPhraseModal: NoParameters;
  adminLeaveClosedGroup: OfConversation;
  mivraPasswordModal: PasswordParameters;
  deleteAccountModal: NoParameters;
  SettingMiniModal: OptionPickerParameters;
  MivraUpdateInstruntion: NoParameters;
  aboutVynModal: NoParameters;
  messageMoreInfo: PropsForMessageDetail;
  communityGuidelinesModal: NoParameters;
  reactListModalState: ReactionParameters;
}

export type ModalState = {
  readonly [Slot in keyof ModalParameters]: ModalParameters[Slot] | null;
};

export const initialModalState: ModalState = {
  confirmModal: null,
  inviteContactModal: null,
  addModeratorsModal: null,
  removeModeratorsModal: null,
  banOrUnbanUserModal: null,
  groupNameModal: null,
  groupMembersModal: null,
  userDetailsModal: null,
  nickNameModal: null,
  editProfileModal: null,
  vynLinkModal: null,
  onionPathModal: null,
  recoveryPhraseModal: null,
  adminLeaveClosedGroup: null,
  mivraPasswordModal: null,
  deleteAccountModal: null,
  SettingMiniModal: null,
  MivraUpdateInstruntion: null,
  aboutVynModal: null,
  messageMoreInfo: null,
  communityGuidelinesModal: null,
  reactListModalState: null,
};

/** An action that replaces the content of one slot. */
const fill =
  <Slot extends keyof ModalState>(slot: Slot) =>
  (state: ModalState, { payload }: PayloadAction<ModalState[Slot]>): ModalState => ({
    ...state,
    [slot]: payload,
  });

const modalsSlice = createSlice({
  name: 'modals',
  initialState: initialModalState,
  reducers: {
    updateConfirmModal: fill('confirmModal'),
    updateInviteContactModal: fill('inviteContactModal'),
    updateAddModeratorsModal: fill('addModeratorsModal'),
    updateRemoveModeratorsModal: fill('removeModeratorsModal'),
    updateBanOrUnbanUserModal: fill('banOrUnbanUserModal'),
    updateGroupNameModal: fill('groupNameModal'),
    updateGroupMembersModal: fill('groupMembersModal'),
    updateUserDetailsModal: fill('userDetailsModal'),
    changeNickNameModal: fill('nickNameModal'),
    editProfileModal: fill('editProfileModal'),
    vynLinkModal: fill('vynLinkModal'),
    onionPathModal: fill('onionPathModal'),
    recoveryPhraseModal: fill('recoveryPhraseModal'),
    adminLeaveClosedGroup: fill('adminLeaveClosedGroup'),
    mivraPassword: fill('mivraPasswordModal'),
    updateDeleteAccountModal: fill('deleteAccountModal'),
    SettingMiniModal: fill('SettingMiniModal'),
    updateMivraUpgradeInstructionModal: fill('MivraUpdateInstruntion'),
    updateAboutVynModal: fill('aboutVynModal'),
    updateMessageMoreInfoModal: fill('messageMoreInfo'),
    updateCommunityGuidelinesModal: fill('communityGuidelinesModal'),
    updateReactListModal: fill('reactListModalState'),
    closeModal: (state, { payload: slot }: PayloadAction<keyof ModalState>) => ({
      ...state,
      [slot]: null,
    }),
  },
});

export const modalsReducer = modalsSlice.reducer;

export const {
  updateConfirmModal,
  updateInviteContactModal,
  updateAddModeratorsModal,
  updateRemoveModeratorsModal,
  updateBanOrUnbanUserModal,
  updateGroupNameModal,
  updateGroupMembersModal,
  updateUserDetailsModal,
  changeNickNameModal,
  editProfileModal,
  vynLinkModal,
  onionPathModal,
  recoveryPhraseModal,
  adminLeaveClosedGroup,
  mivraPassword,
  updateDeleteAccountModal,
  SettingMiniModal,
  updateMivraUpgradeInstructionModal,
  updateAboutVynModal,
  updateMessageMoreInfoModal,
  updateCommunityGuidelinesModal,
  updateReactListModal,
  closeModal,
} = modalsSlice.actions;

interface WithModals {
  readonly modals: ModalState;
}

export const getModal = (state: WithModals) => state.modals;

export const getReactListDialog = (state: WithModals) => state.modals.reactListModalState;
