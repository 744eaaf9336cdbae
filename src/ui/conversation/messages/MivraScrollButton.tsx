/** Leads back to the newest messages. They end above it: it covers no words. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getShowScrollButton } from '../../../state/timeline';
import { MivraIconButton } from '../../icons';
import { CountPill } from '../../kit/CountPill';

interface Props {
  readonly onClickScrollBottom: () => void;
  readonly unreadCount?: number;
}

export function MivraScrollButton({ onClickScrollBottom, unreadCount }: Props) {
  const isShown = useSelector(getShowScrollButton);
  return (
    isShown && (
      <Place>
        <Badge>{unreadCount}</Badge>
        <MivraIconButton
          iconType="arrow"
          iconSize={18}
          aria-label={i18n('scrollToBottom')}
          onClick={onClickScrollBottom}
        />
      </Place>
    )
  );
}

const Place = styled.div`
  align-items: center;
  background: linear-gradient(#0000, var(--color-inbox-background) 10px);
  bottom: 0;
  display: flex;
  gap: 8px;
  /* Beside the scroll bar. */
  inset-inline: 0 10px;
  justify-content: end;
  padding: 14px 10px 6px;
  pointer-events: none;
  position: absolute;
  z-index: 5;

  > button {
    background: var(--color-downArrowBg);
    border-radius: 50%;
    box-shadow: 0 4px 12px #0000003d;
    color: var(--color-downArrow);
    height: 40px;
    pointer-events: auto;
    width: 40px;
  }
`;

const Badge = styled(CountPill)`
  &:empty {
    display: none;
  }
`;
