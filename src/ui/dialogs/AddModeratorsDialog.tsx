/** A moderator of a room makes another account one, too. */
import { useState } from 'react';
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { addModerator } from '../../messaging/actions/moderation';
import { updateAddModeratorsModal } from '../../state/modals';
import { MivraIcon } from '../icons';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraInput } from '../kit/MivraInput';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useSlowAnswer } from './use-slow-answer';

export function AddModeratorsDialog({ conversationId }: { readonly conversationId: string }) {
  const dispatch = useDispatch();
  const [typedId, setTypedId] = useState('');
  const close = () => dispatch(updateAddModeratorsModal(null));

  const { isBusy, confirm } = useSlowAnswer(
    async () => typedId !== '' && addModerator(conversationId, typedId),
    close,
  );

  return (
    <MivraWrapperModal
      title="Add Moderator"
      iconShow
      customIcon={<MivraIcon iconType="addModeratorIcon" iconSize={30} />}
      isloading={isBusy}
      onClose={close}
      okButton={{
        text: i18n('add'),
        color: MivraButtonColor.Primary,
        disabled: !typedId,
        onClickOkHandler: confirm,
      }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: close }}
    >
      <Place>
        <MivraInput
          value={typedId}
          placeholder={i18n('enterMivraID')}
          autoFocus
          onValueChanged={setTypedId}
        />
      </Place>
    </MivraWrapperModal>
  );
}

const Place = styled.div`
  /* Room for the ring around the field. */
  padding: 10px 4px 4px;
`;
