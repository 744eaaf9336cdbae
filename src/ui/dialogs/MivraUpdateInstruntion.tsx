/** Before an update that needs it: the user copies the recovery phrase, and restores the account from it. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { getCurrentRecoveryPhrase } from '../../data/item-store';
import { sendConfigMessageAndDeleteEverything } from '../../messaging/actions/delete-account';
import { clipboard } from '../../shell/page/clipboard';
import { MivraIcon } from '../icons';
import { Loader } from '../kit/Loader';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../kit/MivraButton';
import { MivraSpinner } from '../kit/Spinner';
import { useDialog } from '../kit/use-dialog';

export function MivraUpdateInstruntion() {
  const dialog = useDialog();
  const [isCopied, setIsCopied] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  return (
    <Page {...dialog} aria-label="Mivra Update" aria-busy={isBusy}>
      <Column inert={isBusy}>
        <MivraIcon iconType="rotatedArrow" iconSize={80} iconColor="var(--color-accent)" />
        <h2>Mivra Update</h2>
        <p>
          <bdi>
            Restore your app to gain access your Mivra account. First, copy your recovery seed by
            clicking <b>'Copy Seed'</b>. Save your recovery seed. Then click <b>'Restore'</b> to
            restore your account using the seed.
          </bdi>
        </p>
        <Buttons>
          <MivraButton
            buttonType={MivraButtonType.Brand}
            buttonColor={MivraButtonColor.Enable}
            text="Copy Seed"
            onClick={async () => {
              await clipboard.writeText(getCurrentRecoveryPhrase() ?? '');
              setIsCopied(true);
            }}
          />
          <MivraButton
            buttonType={MivraButtonType.Brand}
            buttonColor={MivraButtonColor.Primary}
            text="Restore"
            disabled={!isCopied}
            onClick={() => {
              setIsBusy(true);
              sendConfigMessageAndDeleteEverything();
            }}
          />
        </Buttons>
      </Column>
      {isBusy && (
        <Loader>
          <MivraSpinner loading />
        </Loader>
      )}
    </Page>
  );
}

const Page = styled.div`
  align-items: center;
  background: var(--color-inbox-background);
  display: flex;
  inset: 0;
  justify-content: center;
  outline: 0;
  overflow-y: auto;
  position: fixed;
  z-index: 100;
`;

const Column = styled.div`
  align-items: center;
  display: flex;
  flex-direction: column;
  max-width: 500px;
  padding: 20px;
  text-align: center;

  h2 {
    margin: 20px 0 10px;
  }
  b {
    font-weight: 500;
  }
`;

const Buttons = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 14px;
  justify-content: center;
  margin-top: 14px;
`;
