/** The recovery phrase. Whoever has it has the account. */
import { styled } from 'styled-components';
import { getCurrentRecoveryPhrase } from '../../data/item-store';
import {
  copyRecoveryPhrase,
  noteRecoveryPhraseIsCopied,
} from '../../messaging/actions/recovery-phrase';
import type { Closable } from '../../state/modals';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { onCopiedByHand } from '../kit/on-copied-by-hand';
import { SecretPage, ThemePicture } from '../kit/SecretPage';
import { NewHeading } from '../kit/Text';

export const MivraSeedModal = ({ onClose }: Closable) => (
  <MivraWrapperModal
    showHeader={false}
    aria-label={i18n('recoveryPhrase')}
    okButton={{
      text: i18n('editMenuCopy'),
      color: MivraButtonColor.Primary,
      iconType: 'copy',
      iconSize: 22,
      async onClickOkHandler() {
        await copyRecoveryPhrase();
        onClose();
      },
    }}
  >
    <SecretPage>
      <RecoveryPhrase />
    </SecretPage>
  </MivraWrapperModal>
);

export function RecoveryPhrase() {
  const phrase = getCurrentRecoveryPhrase() ?? '';
  return (
    <>
      <NewHeading>{i18n('recoveryPhrase')}</NewHeading>
      <ThemePicture dark="recovery_seed_dark.svg" light="recovery_seed_white.svg" />
      <Words {...onCopiedByHand(phrase, noteRecoveryPhraseIsCopied)}>{phrase}</Words>
      <Advice>
        <bdi>Copy your Recovery Seed and keep it safe.</bdi>
      </Advice>
    </>
  );
}

const Words = styled.p`
  background: var(--color-recovery-seed-bg);
  border-radius: 16px;
  direction: ltr;
  font: 15px / 1.8 var(--font-mono), monospace;
  margin: 16px 0 0;
  max-width: 505px;
  overflow-wrap: anywhere;
  padding: 18px;
  text-align: start;
  user-select: text;
`;

const Advice = styled.p`
  color: var(--color-text-subtle);
  margin: 12px 0 0;
`;
