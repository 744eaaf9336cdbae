/** Gives a secret group another name. */
import { useState } from 'react';
import { useDispatch } from 'react-redux';
import { renameSecretGroup } from '../../messaging/actions/secret-groups';
import { useConversationPropsById } from '../../state/hooks';
import { updateGroupNameModal } from '../../state/modals';
import { ToastUtils } from '../../state/toasts';
import { MivraIconButton } from '../icons';
import { MivraButtonColor } from '../kit/MivraButton';
import { Field } from '../kit/MivraInput';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from './use-enter';

const MAX_LENGTH = 26;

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
      <Field style={{ marginTop: 12 }}>
        <input
          value={name}
          // biome-ignore lint/a11y/noAutofocus: a dialog says where typing begins
          autoFocus
          placeholder={i18n('groupNamePlaceholder')}
          aria-label={i18n('groupNamePlaceholder')}
          onChange={({ target: { value } }) => {
            // An older name may be longer, and can be made shorter.
            if (value.length <= MAX_LENGTH || value.length < name.length) {
              setName(value);
            }
          }}
        />
        <MivraIconButton
          iconType="exit"
          iconSize={24}
          aria-label={i18n('clear')}
          onClick={() => setName('')}
        />
      </Field>
    </MivraWrapperModal>
  );
}
