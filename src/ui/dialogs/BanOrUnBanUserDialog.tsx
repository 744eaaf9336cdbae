/** A moderator bans an account from a room, or lets it in again. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { PubKey } from '../../core/pubkey';
import { banOrUnbanUser } from '../../messaging/actions/moderation';
import { useConversationPropsById, useConversationUsername } from '../../state/hooks';
import type { BanOrUnbanUserParameters, Closable } from '../../state/modals';
import { MivraIcon } from '../icons';
import { MivraInput } from '../kit/MivraInput';
import { MivraRadioGroup } from '../kit/MivraRadio';
import { FormDialog } from './FormDialog';

/**
 * Serves two cases. With a `pubkey` the account is settled and the field merely shows it; without
 * one a moderator types the id. `banType` picks the title, the icon and whether the ways of
 * banning are offered. The remaining properties stay together in `parameters`, because
 * `banOrUnbanUser` takes them whole.
 */
export function BanOrUnBanUserDialog({
  onClose,
  ...parameters
}: BanOrUnbanUserParameters & Closable) {
  const { banType, conversationId, pubkey } = parameters;
  const roomName = useConversationUsername(conversationId);
  // Used for display only; an account that is not known has an empty name here.
  const profileName = useConversationPropsById(pubkey)?.profileName ?? '';
  // Trimmed while typing, so spaces around a pasted id never get in.
  const [typedId, setTypedId] = useState('');
  // Must agree with `initialItem` below, since the radio group reports a choice only when one is
  // clicked. When a ban is lifted the choice is not shown, and this stays `false`.
  const [deletesAll, setDeletesAll] = useState(false);
  // Whatever is not `ban` is treated as lifting a ban.
  const isBan = banType === 'ban';
  return (
    <FormDialog
      title={i18n(isBan ? 'banUser' : 'unbanUser')}
      icon={
        <MivraIcon
          iconType={isBan ? 'banIcon' : 'unBanIcon'}
          iconSize={30}
          iconColor={isBan ? '#FF3E3E' : undefined}
        />
      }
      onAnswer={() => banOrUnbanUser(parameters, pubkey || typedId, deletesAll)}
      onClose={onClose}
    >
      <Form>
        <span dir="auto">{roomName}</span>
        <MivraInput
          value={pubkey ? `${profileName} ${PubKey.shorten(pubkey)}`.trim() : typedId}
          placeholder={i18n('enterMivraID')}
          autoFocus
          disabled={Boolean(pubkey)}
          onValueChanged={text => setTypedId(text.trim())}
        />
        {isBan && (
          <Ways>
            <MivraRadioGroup
              group={i18n('banUser')}
              initialItem="ban"
              items={[
                { value: 'ban', label: i18n('banUser') },
                { value: 'banAndDeleteAll', label: i18n('banUserAndDeleteAll') },
              ]}
              onClick={choice => setDeletesAll(choice === 'banAndDeleteAll')}
            />
          </Ways>
        )}
      </Form>
    </FormDialog>
  );
}

const Form = styled.div`
  display: grid;
  gap: 12px;
  /* Room for the ring around the field. */
  padding: 0 4px 4px;
`;

/** They look like buttons of which one stays pressed. */
const Ways = styled.div`
  > [role='radiogroup'] {
    display: flex;
    flex-wrap: wrap;
    gap: 10px;

    > * {
      flex: 1 1 150px;
    }
  }
  label {
    background: var(--color-enable-btn-bg);
    border-radius: 16px;
    flex: 1;
    font-size: 16px;
    justify-content: center;
    line-height: 1.2;
    min-height: 50px;
    text-align: center;

    &::before {
      display: none;
    }
  }
  input:checked + label {
    background: var(--color-secondary-btn-bg);
    box-shadow: inset 0 0 0 2px var(--red-word);
    color: var(--red-word);

    &::before {
      background: currentColor;
      border: 0;
      display: block;
      height: 8px;
      width: 8px;
    }
  }
`;
