/** Gives a secret group another name. */
import { useState } from 'react';
import { useDispatch } from 'react-redux';
import { renameSecretGroup } from '../../messaging/actions/secret-groups';
import { useConversationPropsById } from '../../state/hooks';
import { updateGroupNameModal } from '../../state/modals';
import { ToastUtils } from '../../state/toasts';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';
import { NameField } from './NameField';

export function UpdateGroupNameDialog({ conversationId }: { readonly conversationId: string }) {
  const dispatch = useDispatch();
  const oldName = useConversationPropsById(conversationId)?.name ?? i18n('unknown');
  const [name, setName] = useState(oldName);
  const close = () => dispatch(updateGroupNameModal(null));

  function save() {
    const newName = name.trim();
    if (!newName) {
      ToastUtils.pushToastError('emptyGroupName', i18n('emptyGroupNameError'));
      return;
    }
    renameSecretGroup(conversationId, newName);
    close();
  }
  useEnter(save);

  return (
    <MivraWrapperModal
      title={i18n('updateGroupDialogTitle', oldName)}
      onClose={close}
      okButton={{ text: i18n('ok'), color: MivraButtonColor.Primary, onClickOkHandler: save }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: close }}
    >
      <NameField name={name} placeholder={i18n('groupNamePlaceholder')} onChange={setName} />
    </MivraWrapperModal>
  );
}
