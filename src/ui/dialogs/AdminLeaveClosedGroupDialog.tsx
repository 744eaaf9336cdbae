/** Warns the creator of a secret group: it ends for everybody. */
import { useState } from 'react';
import { useDispatch } from 'react-redux';
import { leaveSecretGroup } from '../../messaging/actions/secret-groups';
import { adminLeaveClosedGroup } from '../../state/modals';
import { MivraIcon } from '../icons';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';

export function AdminLeaveClosedGroupDialog({
  conversationId,
}: {
  readonly conversationId: string;
}) {
  const dispatch = useDispatch();
  const [isBusy, setIsBusy] = useState(false);
  const close = () => dispatch(adminLeaveClosedGroup(null));

  async function leave() {
    setIsBusy(true);
    if (await leaveSecretGroup(conversationId)) {
      close();
    }
    setIsBusy(false);
  }

  return (
    <MivraWrapperModal
      title={`${i18n('leaveGroup')} ?`}
      iconShow
      customIcon={<MivraIcon iconType="leaveGroup" iconSize={30} iconColor="#FF3E3E" />}
      isloading={isBusy}
      onClose={close}
      okButton={{
        text: i18n('leaveAndRemoveForEveryone'),
        color: MivraButtonColor.Danger,
        onClickOkHandler: leave,
      }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: close }}
    >
      {i18n('leaveGroupConfirmationAdmin')}
    </MivraWrapperModal>
  );
}
