/** Shows a new account's recovery phrase. Only who has copied it goes on. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { clipboard } from '../../shell/page/clipboard';
import { ToastUtils } from '../../state/toasts';
import { MivraIcon } from '../icons';
import { onCopiedByHand } from '../kit/on-copied-by-hand';
import { NewHeading } from '../kit/Text';
import { Paragraph, Stack, WideButton } from './layout';
import { SeedBox } from './SeedBox';

interface Props {
  readonly phrase: string;
  readonly onContinue: () => void;
}

export function ShowRecoveryPhase({ phrase, onContinue }: Props) {
  const [isCopied, setIsCopied] = useState(false);

  async function copy() {
    await clipboard.writeText(phrase);
    ToastUtils.pushUserCopySuccess();
    setIsCopied(true);
  }

  return (
    <Stack>
      <NewHeading as="h2">{i18n('recoveryPhrase')}</NewHeading>
      <SeedBox
        label={i18n('editMenuCopy')}
        icon={<MivraIcon iconType="copy" iconSize={20} />}
        onClick={copy}
      >
        <p {...onCopiedByHand(phrase, () => setIsCopied(true))}>{phrase}</p>
      </SeedBox>
      <Note>
        <b>Note :</b> {i18n('saveYourRecoveryPhrase')} <b>{i18n('copyToContinueRecovery')}</b>
      </Note>
      <ContinueButton text={i18n('continue')} disabled={!isCopied} onClick={onContinue} />
    </Stack>
  );
}

const ContinueButton = styled(WideButton)`
  /* In a low window the word that it is copied would lie over it. */
  @media (height < 680px) {
    anchor-name: --answer;
  }
`;

const Note = styled(Paragraph)`
  font-size: 13px;

  b {
    font-weight: 600;
  }
`;
