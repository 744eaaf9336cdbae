/** Stands before the recovery phrase, so that nobody reads it at an open window. */
import { useState } from 'react';
import { matchesHash } from '../../core/password-rules';
import { Data } from '../../data/data';
import { closeToast, ToastUtils } from '../../state/toasts';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../kit/MivraButton';
import { MivraInput } from '../kit/MivraInput';
import { SecretPage, ThemePicture } from '../kit/SecretPage';
import { useEnter } from '../kit/use-enter';

export function PasswordLock({ onUnlock }: { readonly onUnlock: () => void }) {
  const [password, setPassword] = useState('');

  async function validatePasswordLock() {
    if (!password) {
      ToastUtils.pushToastError('emptyPassword', i18n('emptyPassword'));
      return;
    }
    const hash = await Data.getPasswordHash();
    if (hash && !matchesHash(password, hash)) {
      ToastUtils.pushToastError('invalidPassword', i18n('invalidPassword'));
      return;
    }
    // They would stay beside the phrase.
    closeToast('emptyPassword');
    closeToast('invalidPassword');
    onUnlock();
  }
  useEnter(validatePasswordLock);

  return (
    <SecretPage>
      <ThemePicture dark="password_lock_dark.svg" light="password_lock_white.svg" />
      <h3>{i18n('password')}</h3>
      <MivraInput
        type="password"
        value={password}
        placeholder={i18n('removePasswordDisc')}
        autoFocus
        onValueChanged={setPassword}
      />
      <MivraButton
        buttonType={MivraButtonType.Brand}
        buttonColor={MivraButtonColor.Primary}
        text={i18n('ok')}
        onClick={validatePasswordLock}
      />
    </SecretPage>
  );
}
