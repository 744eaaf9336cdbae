/** The emoji that the user reacted with last, the latest one nearest to the bubble, and the way to all others. */
import { useLayoutEffect, useRef, useState } from 'react';
import { styled } from 'styled-components';
import { nativeEmojiData } from '../../../core/emoji';
import { getRecentReactions } from '../../../data/item-store';
import { MivraIcon } from '../../icons';
import { grow } from '../../kit/motion';
import { useFocusReturn } from '../../kit/use-focus-return';
import { ENOUGH_ROOM, findRoom } from './find-room';

interface Props {
  readonly isIncoming: boolean;
  readonly action: (emoji: string) => void;
  /** Gets the button that asks for all emoji. */
  readonly additionalAction: (button: Element) => void;
}

export function MessageReactBar({ isIncoming, action, additionalAction }: Props) {
  useFocusReturn();
  // What is chosen meanwhile must not move the others under the pointer.
  const [recent] = useState(getRecentReactions);
  const bar = useRef<HTMLDivElement>(null);
  const [isBeside, setIsBeside] = useState(true);
  const [{ shift, isBelow }, setRoom] = useState(ENOUGH_ROOM);
  // Beside a wide bubble there may be no room for it.
  useLayoutEffect(() => setIsBeside(findRoom(bar.current).shift === 0), []);
  useLayoutEffect(() => {
    if (!isBeside) {
      setRoom(findRoom(bar.current));
    }
  }, [isBeside]);
  const place = isBelow ? 'below' : 'above';
  return (
    <Bar
      ref={bar}
      className={`${isIncoming ? 'incoming' : 'outgoing'} ${isBeside ? 'beside' : place}`}
      style={{ translate: `${shift}px` }}
    >
      {recent.map(emoji => (
        <button
          key={emoji}
          type="button"
          aria-label={nativeEmojiData?.ariaLabels.get(emoji)}
          onClick={() => action(emoji)}
        >
          {emoji}
        </button>
      ))}
      <button
        type="button"
        aria-label={i18n('allEmoji')}
        onClick={({ currentTarget }) => additionalAction(currentTarget)}
      >
        <MivraIcon iconType="plusOuterFilled" iconSize={20} />
      </button>
    </Bar>
  );
}

const Bar = styled.div`
  animation: ${grow} 0.15s cubic-bezier(0.2, 0.8, 0.2, 1);
  background: var(--color-context-menu-bg);
  border-radius: 16px;
  box-shadow: 0 12px 32px #0000003d, inset 0 0 0 1px var(--color-mivra-border);
  display: flex;
  gap: 2px;
  padding: 5px;
  position: absolute;
  z-index: 1;

  &.outgoing {
    flex-direction: row-reverse;
  }

  /* Over the other button, away from the bubble. */
  &.beside {
    top: -5px;
  }
  &.beside.incoming {
    inset-inline-start: 40px;
  }
  &.beside.outgoing {
    inset-inline-end: 40px;
  }

  /* Over the bubble. */
  &.above {
    bottom: calc(100% + 4px);
  }
  &.below {
    top: calc(100% + 4px);
  }
  &.incoming:not(.beside) {
    inset-inline-end: 0;
  }
  &.outgoing:not(.beside) {
    inset-inline-start: 0;
  }

  > button {
    background: none;
    border: 0;
    border-radius: 12px;
    cursor: pointer;
    display: grid;
    font-size: 20px;
    height: 36px;
    line-height: 1;
    padding: 0;
    place-items: center;
    width: 36px;

    &:hover {
      background: var(--color-reaction-hover-bg);
    }
  }

  @media (prefers-reduced-motion: reduce) {
    animation: none;
  }
`;
