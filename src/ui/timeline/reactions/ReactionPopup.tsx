/** The balloon above a reaction: who chose it. */
import { useLayoutEffect, useRef, useState } from 'react';
import { shallowEqual, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { PubKey } from '../../../core/pubkey';
import { readableList } from '../../../core/readable-list';
import { getGivenName } from '../../../state/conversation-props';
import { getConversationLookup } from '../../../state/conversations';
import type { StoreState } from '../../../state/store';
import { getOurNumber } from '../../../state/user';
import { ENOUGH_ROOM, findRoom } from './find-room';

interface Props {
  readonly emoji: string;
  /** Ids, in the order in which they reacted. */
  readonly senders: readonly string[];
  readonly isIncoming: boolean;
  readonly onClick?: () => void;
}

export function ReactionPopup({ emoji, senders, isIncoming, onClick }: Props) {
  const text = useSendersText(senders);
  const balloon = useRef<HTMLDivElement>(null);
  const [{ shift, isBelow }, setRoom] = useState(ENOUGH_ROOM);
  useLayoutEffect(() => setRoom(findRoom(balloon.current)), []);
  return (
    <Balloon
      ref={balloon}
      as={onClick ? 'button' : 'div'}
      className={`${isIncoming ? 'incoming' : 'outgoing'} ${isBelow ? 'below' : ''}`}
      style={{ translate: `${shift}px` }}
      onClick={onClick}
    >
      <span className="emoji">{emoji}</span>
      <span className="names">{text}</span>
    </Balloon>
  );
}

/** As in "You & Bob reacted this". Takes ids, in the order in which they reacted. */
export function useSendersText(senders: readonly string[]): string {
  const names = useSelector((state: StoreState) => getNames(state, senders), shallowEqual);
  return i18n('reactionTooltip', readableList(names));
}

/** Ours comes first. */
function getNames(state: StoreState, senders: readonly string[]): string[] {
  const lookup = getConversationLookup(state);
  const ourId = getOurNumber(state);
  const others = senders
    .filter(id => id !== ourId)
    .map(id => getGivenName(lookup[id]) || PubKey.shorten(id));
  return senders.includes(ourId) ? [i18n('you'), ...others] : others;
}

const Balloon = styled.div`
  align-items: center;
  background: var(--color-context-menu-bg);
  border: 0;
  border-radius: 16px;
  bottom: 100%;
  box-shadow: 0 12px 32px #0000003d, inset 0 0 0 1px var(--color-mivra-border);
  color: var(--color-text);
  display: flex;
  font-size: 13px;
  gap: 10px;
  height: 89px;
  line-height: 1.4;
  padding: 10px 14px;
  position: absolute;
  text-align: start;
  width: 216px;
  z-index: 1;

  &:is(button) {
    cursor: pointer;
  }

  /* It points at its reaction and extends towards the middle of the timeline. */
  &.incoming {
    border-end-start-radius: 0;
    inset-inline-start: 22px;
  }
  &.outgoing {
    border-end-end-radius: 0;
    inset-inline-start: -187px;
  }
  &.below {
    border-radius: 16px;
    bottom: auto;
    top: 100%;
  }

  > .emoji {
    font-size: 28px;
    line-height: 1;
  }
  > .names {
    display: -webkit-box;
    overflow: hidden;
    overflow-wrap: anywhere;
    -webkit-box-orient: vertical;
    -webkit-line-clamp: 3;
  }
`;
