/** Warns the creator of a secret group: it ends for everybody. */
import { useState } from 'react';
import { leaveSecretGroup } from '../../messaging/actions/secret-groups';
import type { Closable, OfConversation } from '../../state/modals';
import { MivraIcon } from '../icons';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';

/**
 * Cancelling and closing do the same and leave the group untouched. Only the red button calls
 * `leave`, which ends the group for everyone and therefore says so in its label.
 */
export function AdminLeaveClosedGroupDialog({
  conversationId,
  onClose,
}: OfConversation & Closable) {
  const [isBusy, setIsBusy] = useState(false);

  // The dialog closes if leaving succeeded. Otherwise it stays open and stops showing that it is
  // busy, so one can try again or cancel.
  async function leave() {
    // Set before the waiting begins, so the dialog shows at once that something is under way.
    setIsBusy(true);
    if (await leaveSecretGroup(conversationId)) {
      onClose();
    }
    setIsBusy(false);
  }

  return (
    <MivraWrapperModal
      title={`${i18n('leaveGroup')} ?`}
      iconShow
      customIcon={<MivraIcon iconType="leaveGroup" iconSize={30} iconColor="#FF3E3E" />}
      isloading={isBusy}
      onClose={onClose}
      okButton={{
        text: i18n('leaveAndRemoveForEveryone'),
        color: MivraButtonColor.Danger,
        onClickOkHandler: leave,
      }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: onClose }}
    >
      {i18n('leaveGroupConfirmationAdmin')}
    </MivraWrapperModal>
  );
}
