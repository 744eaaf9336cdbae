/** Opens the dialogs that belong to one conversation. */
import {
  changeNickNameModal,
  updateAddModeratorsModal,
  updateBanOrUnbanUserModal,
  updateInviteContactModal,
  updateRemoveModeratorsModal,
} from '../../state/modals';

export function showChangeNickNameByConvoId(conversationId: string): void {
  globalThis.inboxStore?.dispatch(changeNickNameModal({ conversationId }));
}

export function showInviteContactByConvoId(conversationId: string): void {
  globalThis.inboxStore?.dispatch(updateInviteContactModal({ conversationId }));
}

export function showAddModeratorsByConvoId(conversationId: string): void {
  globalThis.inboxStore?.dispatch(updateAddModeratorsModal({ conversationId }));
}

export function showRemoveModeratorsByConvoId(conversationId: string): void {
  globalThis.inboxStore?.dispatch(updateRemoveModeratorsModal({ conversationId }));
}

/** Without an account the dialog asks for one. */
export function showBanUserByConvoId(conversationId: string, pubkey?: string): void {
  globalThis.inboxStore?.dispatch(
    updateBanOrUnbanUserModal({ banType: 'ban', conversationId, pubkey }),
  );
}

/** Without an account the dialog asks for one. */
export function showUnbanUserByConvoId(conversationId: string, pubkey?: string): void {
  globalThis.inboxStore?.dispatch(
    updateBanOrUnbanUserModal({ banType: 'unban', conversationId, pubkey }),
  );
}
