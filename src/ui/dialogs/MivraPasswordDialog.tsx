/** Sets, changes or removes the password that the program asks for when it starts. */
import { useState } from 'react';
import { styled } from 'styled-components';
import type { TranslationKey } from '../../core/page-globals';
import { MAX_PASSWORD_LENGTH } from '../../core/password-rules';
import { applyPassword } from '../../messaging/actions/app-password';
import type { Closable, PasswordParameters } from '../../state/modals';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraInput } from '../kit/MivraInput';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';

const NOTHING_TYPED = { current: '', chosen: '', repeated: '' };

interface Look {
  readonly title: TranslationKey;
  /** In their order, with their placeholders. */
  readonly fields: readonly (readonly [keyof typeof NOTHING_TYPED, TranslationKey])[];
}

const LOOKS: Record<PasswordParameters['passwordAction'], Look> = {
  set: {
    title: 'setPassword',
    fields: [
      ['chosen', 'removePasswordDisc'],
      ['repeated', 'confirmPassword'],
    ],
  },
  change: {
    title: 'changePassword',
    fields: [
      ['current', 'currentPassword'],
      ['chosen', 'enterPassword'],
      ['repeated', 'confirmPassword'],
    ],
  },
  remove: { title: 'removePassword', fields: [['current', 'removePasswordDisc']] },
};

export function MivraPasswordDialog({
  passwordAction,
  onOk,
  onClose,
}: PasswordParameters & Closable) {
  const { title, fields } = LOOKS[passwordAction];
  const [entries, setEntries] = useState(NOTHING_TYPED);
  const [isBusy, setIsBusy] = useState(false);

  async function apply() {
    setIsBusy(true);
    try {
      const isDone = await applyPassword(passwordAction, {
        current: entries.current.trim(),
        chosen: entries.chosen.trim(),
        repeated: entries.repeated.trim(),
      });
      if (isDone) {
        onOk();
        onClose();
      }
    } finally {
      setIsBusy(false);
    }
  }

  const removes = passwordAction === 'remove';
  return (
    <MivraWrapperModal
      title={i18n(title)}
      isloading={isBusy}
      // A change that has begun can't be given up.
      onClose={isBusy ? undefined : onClose}
      okButton={{
        text: i18n(removes ? 'remove' : 'save'),
        color: removes ? MivraButtonColor.Danger : MivraButtonColor.Primary,
        onClickOkHandler: apply,
      }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: onClose }}
    >
      <Fields>
        {fields.map(([name, placeholder], index) => (
          <MivraInput
            key={name}
            type="password"
            placeholder={i18n(placeholder)}
            maxLength={MAX_PASSWORD_LENGTH}
            autoFocus={index === 0}
            enableShowHide={index === fields.length - 1 || 'by pointer'}
            onValueChanged={text => setEntries(entries => ({ ...entries, [name]: text }))}
          />
        ))}
      </Fields>
    </MivraWrapperModal>
  );
}

const Fields = styled.div`
  display: grid;
  gap: 12px;
  margin-top: 12px;
`;
