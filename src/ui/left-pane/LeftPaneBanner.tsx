/**
 * Asks whoever made this account to save the recovery phrase, until they follow it. The copy that it took to sign up
 * counts for nothing: the clipboard holds it until the next one, which is often the own id, for the first friend.
 */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { isSignWithRecoveryPhrase } from '../../data/item-store';
import { revealRecoveryPhrase } from '../../messaging/actions/recovery-phrase';
import { getShowRecoveryPhrasePrompt } from '../../state/user-config';
import { MivraButton } from '../kit/MivraButton';
import { LOW_WINDOW } from './SectionButton';

export function LeftPaneBanner() {
  const isAsked = useSelector(getShowRecoveryPhrasePrompt);
  // Whoever restored the account has the phrase.
  if (!isAsked || isSignWithRecoveryPhrase()) {
    return null;
  }
  return (
    <Banner>
      <Progress />
      <b>
        {i18n('recoveryPhraseSecureTitle')} <span>90%</span>
      </b>
      <p>{i18n('recoveryPhraseRevealMessage')}</p>
      <MivraButton
        text={i18n('recoveryPhraseRevealButtonText')}
        style={{
          borderRadius: 14,
          fontSize: 14,
          fontWeight: 500,
          height: 'auto',
          minHeight: 44,
          minWidth: 0,
          overflowWrap: 'anywhere',
          padding: '8px 12px',
          whiteSpace: 'normal',
          width: '100%',
        }}
        onClick={revealRecoveryPhrase}
      />
    </Banner>
  );
}

const Banner = styled.div`
  background: var(--color-conversation-item-has-unread);
  border-radius: 16px;
  flex: none;
  overflow: hidden;
  padding: 16px 14px 14px;
  position: relative;

  b {
    font-size: 15px;
    font-weight: 600;
  }
  span {
    color: var(--green-word);
  }
  p {
    color: var(--color-text-subtle);
    font-size: 13px;
    line-height: 1.45;
    margin: 4px 0 12px;
  }

  ${LOW_WINDOW} {
    p {
      display: none;
    }
    button {
      margin-top: 8px;
    }
  }
`;

const Progress = styled.div`
  background: var(--color-accent);
  height: 4px;
  inset-inline-start: 0;
  position: absolute;
  top: 0;
  width: 90%;
`;
