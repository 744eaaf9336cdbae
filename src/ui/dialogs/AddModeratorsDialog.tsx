/** A moderator of a room makes another account one, too. */
import { useState } from 'react';
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { addModerator } from '../../messaging/actions/moderation';
import { updateAddModeratorsModal } from '../../state/modals';
import { MivraIcon } from '../icons';
import { MivraInput } from '../kit/MivraInput';
import { FormDialog } from './FormDialog';

export function AddModeratorsDialog({ conversationId }: { readonly conversationId: string }) {
  const dispatch = useDispatch();
  const [typedId, setTypedId] = useState('');
  return (
    <FormDialog
      title="Add Moderator"
      icon={<MivraIcon iconType="addModeratorIcon" iconSize={30} />}
      okText={i18n('add')}
      isEmpty={!typedId}
      onAnswer={() => addModerator(conversationId, typedId)}
      onClose={() => dispatch(updateAddModeratorsModal(null))}
    >
      <Place>
        <MivraInput
          value={typedId}
          placeholder={i18n('enterMivraID')}
          autoFocus
          onValueChanged={setTypedId}
        />
      </Place>
    </FormDialog>
  );
}

const Place = styled.div`
  /* Room for the ring around the field. */
  padding: 10px 4px 4px;
`;
