/** Asks how much of the account is to go, and whether the user is sure. */
import { useState } from 'react';
import { styled } from 'styled-components';
import type { TranslationKey } from '../../core/page-globals';
import {
  deleteEverythingAndNetworkData,
  sendConfigMessageAndDeleteEverything,
} from '../../messaging/actions/delete-account';
import type { Closable } from '../../state/modals';
import { MivraIcon } from '../icons';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../kit/MivraButton';
import { MivraHtmlRenderer } from '../kit/MivraHtmlRenderer';
import { IconTile, MivraWrapperModal } from '../kit/MivraWrapperModal';

interface Way {
  readonly name: TranslationKey;
  readonly question: TranslationKey;
  /** Closes this dialog when it has a question, else starts the program anew. */
  readonly run: () => Promise<void>;
}

const WAYS: readonly Way[] = [
  {
    name: 'deviceOnly',
    question: 'areYouSureDeleteDeviceOnly',
    run: sendConfigMessageAndDeleteEverything,
  },
  {
    name: 'entireAccount',
    question: 'areYouSureDeleteEntireAccount',
    run: deleteEverythingAndNetworkData,
  },
];

export function DeleteAccountModal({ onClose }: Closable) {
  const [chosen, setChosen] = useState<Way>();
  const [isBusy, setIsBusy] = useState(false);

  return (
    <Dialog
      showHeader={false}
      aria-label={i18n('clearAllData')}
      isloading={isBusy}
      okButton={{ text: i18n('close'), onClickOkHandler: onClose }}
    >
      <Top>
        <IconTile>
          <MivraIcon iconType="clearDataIcon" iconSize={28} iconColor="var(--red-word)" />
        </IconTile>
        <div>
          <h3>{i18n('clearAllData')}</h3>
          <p>{i18n('deleteAccountWarning')}</p>
          <p>{i18n('dialogClearAllDataDeletionQuestion')}</p>
        </div>
      </Top>
      <Ways>
        {WAYS.map(way => (
          <MivraButton
            key={way.name}
            buttonType={MivraButtonType.Medium}
            buttonColor={way === chosen ? MivraButtonColor.Danger : MivraButtonColor.Enable}
            iconType={way === chosen ? 'circle' : undefined}
            iconSize={12}
            text={i18n(way.name)}
            aria-pressed={way === chosen}
            onClick={() => setChosen(way)}
          />
        ))}
      </Ways>
      {chosen && (
        <Question>
          <MivraHtmlRenderer html={i18n(chosen.question)} />
          <MivraButton
            buttonType={MivraButtonType.Medium}
            buttonColor={MivraButtonColor.Primary}
            text={i18n('iAmSure')}
            onClick={() => {
              setIsBusy(true);
              chosen.run();
            }}
          />
        </Question>
      )}
    </Dialog>
  );
}

const Dialog = styled(MivraWrapperModal)`
  width: 532px;
`;

const Top = styled.div`
  display: flex;
  gap: 18px;

  h3 {
    margin: 4px 0 8px;
  }
  p {
    font-weight: 500;
    margin: 0;
  }
  p + p {
    margin-top: 10px;
  }
`;

const Ways = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 14px;
  margin-top: 20px;

  && > button {
    flex: 1 1 150px;
    min-width: 0;
  }
  && > [aria-pressed='true'] {
    box-shadow: inset 0 0 0 2px var(--red-word);
  }
`;

const Question = styled.div`
  align-items: center;
  background: var(--color-confirm-modal-inner-bg);
  border-radius: 16px;
  display: flex;
  flex-wrap: wrap;
  gap: 12px 18px;
  margin-top: 14px;
  padding-block: 14px;
  padding-inline: 18px 14px;

  > :first-child {
    flex: 1 1 200px;
  }
  && > button {
    min-width: 0;
  }
`;
