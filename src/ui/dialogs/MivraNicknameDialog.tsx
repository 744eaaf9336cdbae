/** Gives a contact a name that only we see. Without one they have their own again. */
import { useState } from 'react';
import { useDispatch } from 'react-redux';
import { setNickNameByConvoId } from '../../messaging/actions/conversation-settings';
import { changeNickNameModal } from '../../state/modals';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';
import { NameField } from './NameField';

export function MivraNicknameDialog({ conversationId }: { readonly conversationId: string }) {
  const dispatch = useDispatch();
  const [nickname, setNickname] = useState('');
  const close = () => dispatch(changeNickNameModal(null));

  async function save() {
    await setNickNameByConvoId(conversationId, nickname);
    close();
  }
  useEnter(save);

  return (
    <MivraWrapperModal
      title={i18n('changeNickname')}
      onClose={close}
      okButton={{ text: i18n('ok'), color: MivraButtonColor.Primary, onClickOkHandler: save }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: close }}
    >
      <NameField name={nickname} placeholder={i18n('nicknamePlaceholder')} onChange={setNickname} />
    </MivraWrapperModal>
  );
}
