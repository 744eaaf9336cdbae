/** The recovery phrase, once a password protects it. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { copyRecoveryPhrase } from '../../messaging/actions/recovery-phrase';
import { MivraSettingCategory, showSettingsSection } from '../../state/section';
import { RecoveryPhrase } from '../dialogs/MivraSeedModal';
import { MivraIcon } from '../icons';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../kit/MivraButton';
import { SecretPage } from '../kit/SecretPage';

interface Props {
  readonly passwordLock: boolean;
  readonly onSetPassword: () => void;
}

export function MivraRecoverySeed({ passwordLock, onSetPassword }: Props) {
  return passwordLock ? (
    <Card>
      <RecoveryPhrase />
      <MivraButton
        buttonType={MivraButtonType.Brand}
        buttonColor={MivraButtonColor.Primary}
        text={i18n('editMenuCopy')}
        iconType="copy"
        iconSize={22}
        onClick={copyRecoveryPhrase}
      />
    </Card>
  ) : (
    <SetPasswordFirst onSetPassword={onSetPassword} />
  );
}

function SetPasswordFirst({ onSetPassword }: Pick<Props, 'onSetPassword'>) {
  const dispatch = useDispatch();
  return (
    <Question role="group" aria-label={i18n('setPassword')}>
      <Tile>
        <MivraIcon iconType="enablePasswordIcon" iconSize={26} />
      </Tile>
      <div>
        <h3>{i18n('setPassword')}</h3>
        <p>
          Set a Password before accessing the Recovery Phrase. You can set your password from{' '}
          <b>
            <bdi>
              {`${i18n('settingsHeader')} -> ${i18n('privacySettingsTitle')} -> ${i18n('setAccountPasswordTitle')}.`}
            </bdi>
          </b>
        </p>
      </div>
      <Answers>
        <MivraButton
          buttonType={MivraButtonType.Brand}
          buttonColor={MivraButtonColor.Secondary}
          text={i18n('cancel')}
          onClick={() => dispatch(showSettingsSection(MivraSettingCategory.Chat))}
        />
        <MivraButton
          buttonType={MivraButtonType.Brand}
          buttonColor={MivraButtonColor.Primary}
          text={i18n('ok')}
          onClick={() => {
            dispatch(showSettingsSection(MivraSettingCategory.Privacy));
            onSetPassword();
          }}
        />
      </Answers>
    </Question>
  );
}

const Card = styled(SecretPage)`
  background: var(--color-settings-right-pane-option);
  border-radius: 16px;
  padding: 10px 20px 24px;
`;

const Question = styled.div`
  background: var(--color-modal-bg);
  border-radius: 20px;
  box-shadow: var(--color-mivra-shadow);
  display: grid;
  gap: 0 18px;
  grid-template-columns: auto minmax(0, 1fr);
  padding: 24px;

  h3 {
    margin: 4px 0 6px;
  }
  p {
    color: var(--color-text-subtle);
    margin: 0;
  }
  b {
    color: var(--color-text);
    display: block;
    font-weight: 500;
    margin-top: 6px;
  }
`;

const Tile = styled.span`
  align-items: center;
  background: var(--color-modal-icon-bg);
  border-radius: 16px;
  display: flex;
  height: 60px;
  justify-content: center;
  width: 60px;
`;

const Answers = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 14px;
  grid-column: 1 / -1;
  margin-top: 24px;

  > button {
    flex: 1 1 150px;
  }
`;
