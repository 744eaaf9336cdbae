/** A round button of the call screens that switches a device on and off, with an arrow that opens its menu. */
import type { MouseEvent } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getCallIsInFullScreen } from '../../state/calls';
import { MivraIcon, type MivraIconType } from '../icons';
import { hideContextMenus } from './ContextMenu';

interface Props {
  readonly iconType: MivraIconType;
  readonly isMuted: boolean;
  readonly isCallModalExpandView?: boolean;
  readonly hidePopoverArrow?: boolean;
  readonly onMainButtonClick: (event: MouseEvent<HTMLElement>) => void;
  readonly onArrowClick?: (event: MouseEvent<HTMLElement>) => void;
  /** The device. */
  readonly 'aria-label': string;
}

export function DropDownAndToggleButton({
  iconType,
  isMuted,
  isCallModalExpandView,
  hidePopoverArrow,
  onMainButtonClick,
  onArrowClick,
  'aria-label': label,
}: Props) {
  const isInFullScreen = useSelector(getCallIsInFullScreen);
  const place = isCallModalExpandView || isInFullScreen ? 'large' : undefined;
  return (
    <Pair>
      <Main
        type="button"
        className={isMuted ? 'muted' : place}
        aria-label={label}
        aria-pressed={!isMuted}
        onClick={event => {
          event.stopPropagation();
          hideContextMenus();
          onMainButtonClick(event);
        }}
      >
        <MivraIcon iconType={iconType} iconSize={27} />
      </Main>
      {!hidePopoverArrow && (
        <Arrow
          type="button"
          aria-label={`${label}: ${i18n('chooseDevice')}`}
          aria-haspopup="menu"
          onClick={event => {
            event.stopPropagation();
            onArrowClick?.(event);
          }}
        >
          <MivraIcon iconType="chevron" iconSize={13} />
        </Arrow>
      )}
    </Pair>
  );
}

const Pair = styled.div`
  aspect-ratio: 1;
  position: relative;
  width: var(--call-button-size, 60px);
`;

const Round = styled.button`
  align-items: center;
  background: var(--state);
  border: 0;
  border-radius: 50%;
  color: var(--color-text);
  cursor: pointer;
  display: flex;
  justify-content: center;
  padding: 0;
  transition: background-color var(--default-duration);

  &:hover {
    background: color-mix(in srgb, var(--state), var(--color-text) 15%);
  }
`;

const Main = styled(Round)`
  --state: var(--color-clickable-hovered);
  height: 100%;
  width: 100%;

  &.large {
    --state: var(--color-enable-btn-bg);
  }
  &.muted {
    --state: #ffbf91;
    color: #333;
  }
`;

const Arrow = styled(Round)`
  --state: var(--color-downArrowBg);
  bottom: 0;
  box-shadow: 0 0 0 2px var(--color-input-background);
  height: 35%;
  position: absolute;
  inset-inline-end: -2px;
  width: 35%;
`;
