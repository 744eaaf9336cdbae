/**
 * Leads back to the newest messages. Only our own reach below it: what others wrote counts as read as soon as it is in view,
 * and has to be seen then.
 */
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
      // Who was writing goes on: the button, which goes, must not take the focus with it.
      <Place onMouseDown={event => event.preventDefault()}>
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
  bottom: var(--toasts-height, 0);
  display: flex;
  gap: 8px;
  /* Beside the scroll bar. */
  inset-inline-end: 10px;
  padding: 14px 10px 6px;
  pointer-events: none;
  position: absolute;
  z-index: 5;

  > * {
    /* Cuts out what lies below. */
    box-shadow: 0 0 0 5px var(--color-inbox-background);
  }
  > button {
    background: var(--color-downArrowBg);
    border-radius: 50%;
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
