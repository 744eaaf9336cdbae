/** Leads back to the newest messages. Floats over the lower right of what it stands in. */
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
    <Place>
      {isShown && (
        <>
          <MivraIconButton
            iconType="arrow"
            iconSize={18}
            aria-label={i18n('scrollToBottom')}
            onClick={onClickScrollBottom}
          />
          <Badge>{unreadCount}</Badge>
        </>
      )}
    </Place>
  );
}

const Place = styled.div`
  align-items: center;
  bottom: 16px;
  display: flex;
  flex-direction: column;
  position: absolute;
  inset-inline-end: 20px;
  z-index: 30;

  > button {
    background: var(--color-downArrowBg);
    border-radius: 50%;
    box-shadow: 0 4px 12px #0000003d;
    color: var(--color-downArrow);
    height: 44px;
    width: 44px;
  }
`;

const Badge = styled(CountPill)`
  margin-top: -8px;
  pointer-events: none;
  z-index: 1;

  &:empty {
    display: none;
  }
`;
