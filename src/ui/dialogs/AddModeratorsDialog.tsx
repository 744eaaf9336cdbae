/** A moderator of a room makes another account one, too. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { addModerator } from '../../messaging/actions/moderation';
import type { Closable, OfConversation } from '../../state/modals';
import { MivraIcon } from '../icons';
import { MivraInput } from '../kit/MivraInput';
import { FormDialog } from './FormDialog';

/**
 * The typed text stays in this component until the form is answered, and then goes to
 * `addModerator` together with the room's id. `isEmpty` tells the form that nothing has been
 * typed. What `addModerator` returns is handed on to `FormDialog`, so this dialog neither waits
 * for the result nor closes itself.
 */
export function AddModeratorsDialog({ conversationId, onClose }: OfConversation & Closable) {
  const [typedId, setTypedId] = useState('');
  return (
    <FormDialog
      title="Add Moderator"
      icon={<MivraIcon iconType="addModeratorIcon" iconSize={30} />}
      okText={i18n('add')}
      isEmpty={!typedId}
      onAnswer={() => addModerator(conversationId, typedId)}
      onClose={onClose}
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
