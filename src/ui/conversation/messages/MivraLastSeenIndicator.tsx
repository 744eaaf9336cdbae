/** Stands above the first message that was unread when the conversation opened. */
import { styled } from 'styled-components';

export function MivraLastSeenIndicator() {
  return <Line id="unread-indicator">{i18n('unreadMessages')}</Line>;
}

const Line = styled.div`
  align-items: center;
  color: var(--color-last-seen-indicator);
  display: flex;
  font-size: 11px;
  font-weight: 600;
  gap: 12px;
  letter-spacing: 0.06em;
  margin: 8px auto 14px;
  max-width: 300px;
  text-transform: uppercase;
  width: 100%;

  &::before,
  &::after {
    background: currentColor;
    border-radius: 1px;
    content: '';
    flex: 1;
    height: 2px;
  }
`;
