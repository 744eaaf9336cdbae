/** The call in a small window, while its conversation is out of sight. */
import { type PointerEvent, useEffect, useState } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { openConversationWithMessages } from '../../messaging/conversations/open-conversation';
import { getHasOngoingCallWithPubkey } from '../../state/calls';
import { hasSidePanel } from '../../state/conversation-list';
import { closeSidePanels, getSelectedConversationKey } from '../../state/conversations';
import { getFocusedSection, SectionType, showLeftPaneSection } from '../../state/section';
import { MivraIconButton } from '../icons';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { isMirrored } from '../kit/reading-direction';
import { getWindowZoom } from '../kit/window-zoom';
import { CallPicture } from './CallPicture';
import { ConnectingLabel, DurationLabel, RingingLabel } from './CallStatusLabels';
import { type CallMedia, useVideoCallEventsListener } from './use-call-media';

export function DraggableCallContainer() {
  const peer = useSelector(getHasOngoingCallWithPubkey);
  const isOpen = useSelector(getSelectedConversationKey) === peer;
  const isInSettings = useSelector(getFocusedSection) === SectionType.Settings;
  const isInSight = isOpen && !isInSettings;
  const isBesidePanel = useSelector(hasSidePanel);
  const media = useVideoCallEventsListener('DraggableCallContainer', false);
  // It stays where it was, from one call to the next.
  const place = useDraggablePlace();
  return (
    peer &&
    (!isInSight || isBesidePanel) && (
      <CallWindow peer={peer} place={place} isOnlyForNarrow={isInSight} {...media} />
    )
  );
}

interface Props extends CallMedia {
  readonly peer: string;
  readonly place?: ReturnType<typeof useDraggablePlace>;
  /** The conversation is in sight unless its side panel takes all its room. */
  readonly isOnlyForNarrow?: boolean;
}

export function CallWindow({ peer, place, isOnlyForNarrow, ...media }: Props) {
  const dispatch = useDispatch();
  const { remoteStreamVideoIsMuted: isPeerOff, localStreamVideoIsMuted: areWeOff } = media;

  function openCallingConversation() {
    dispatch(showLeftPaneSection(SectionType.Message));
    dispatch(closeSidePanels());
    openConversationWithMessages({ conversationKey: peer });
  }

  return (
    <Ground className={isOnlyForNarrow ? 'only-for-narrow' : undefined}>
      <Box aria-label={i18n('call')} className={isPeerOff ? undefined : 'video'} {...place}>
        {isPeerOff ? (
          <Avatar size={AvatarSize.XL} pubkey={peer} />
        ) : (
          <CallPicture stream={media.remoteStream} />
        )}
        <Status>
          <RingingLabel isOutSideInConvo />
          <DurationLabel />
          <ConnectingLabel />
        </Status>
        {!areWeOff && <CallPicture className="own" stream={media.localStream} />}
        <Return>
          <MivraIconButton
            iconType="replyArrow"
            iconSize={22}
            aria-label={i18n('backToConversation')}
            onClick={openCallingConversation}
          />
        </Return>
      </Box>
    </Ground>
  );
}

/** In the window's pixels. */
const MIN_DISTANCE_TO_EDGE = 50;

/** Where something lies that can be moved by any point of it that isn't a button. */
function useDraggablePlace() {
  // Over the messages, not over the lists.
  const [place, setPlace] = useState(() => ({
    x: innerWidth * (isMirrored() ? 0.06 : 5 / 6),
    y: 90,
  }));
  useEffect(() => {
    const keepInWindow = () =>
      setPlace(place =>
        place.x + MIN_DISTANCE_TO_EDGE > innerWidth || place.y + MIN_DISTANCE_TO_EDGE > innerHeight
          ? { x: innerWidth / 2, y: innerHeight / 2 }
          : place,
      );
    window.addEventListener('resize', keepInWindow);
    return () => window.removeEventListener('resize', keepInWindow);
  }, []);

  function startDrag({ button, target, currentTarget, pointerId, clientX, clientY }: PointerEvent) {
    if (button !== 0 || (target as HTMLElement).closest('button')) {
      return;
    }
    const box = currentTarget as HTMLElement;
    const { width, height } = box.getBoundingClientRect();
    const within = (value: number, end: number) => Math.max(0, Math.min(value, end));
    box.setPointerCapture(pointerId);
    box.onpointermove = event =>
      setPlace({
        x: within(place.x + event.clientX - clientX, innerWidth - width),
        y: within(place.y + event.clientY - clientY, innerHeight - height),
      });
    box.onlostpointercapture = () => {
      box.onpointermove = null;
    };
  }

  const zoom = getWindowZoom();
  return {
    style: { left: place.x / zoom, top: place.y / zoom },
    onPointerDown: startDrag,
  };
}

/** Covers the window, so that sizes may refer to it. */
const Ground = styled.div`
  container-type: size;
  inset: 0;
  pointer-events: none;
  position: fixed;
  /* Above side panels. */
  z-index: 60;

  /* As wide as a side panel needs it beside the messages. */
  @container (width >= 1100px) {
    &.only-for-narrow > * {
      display: none;
    }
  }
`;

const Box = styled.section`
  align-items: center;
  background: var(--color-input-background);
  border-radius: 16px;
  box-shadow: 0 12px 32px #00000059;
  color: var(--color-text);
  cursor: move;
  display: flex;
  flex-direction: column;
  gap: 12px;
  max-height: 300px;
  overflow: hidden;
  padding: 46px 0 18px;
  pointer-events: auto;
  position: absolute;
  touch-action: none;
  user-select: none;
  width: clamp(8cqw, 120px, 12cqw);

  &.video {
    height: 210px;
    padding: 0;
  }

  > video {
    border-radius: 0;
    flex: none;
    pointer-events: none;
  }
  > .own {
    height: min(146px, 40cqh);
    margin-bottom: -18px;
    width: min(164px, 100%);
  }
  &.video > .own {
    border-radius: 12px;
    bottom: 5px;
    box-shadow: 0 0 0 2px #ffffffe6;
    height: 81px;
    margin: 0;
    position: absolute;
    inset-inline-end: 5px;
    width: 81px;
  }
`;

const Status = styled.div`
  max-width: 100%;
  text-align: center;

  > * {
    color: var(--color-text);
  }

  .video > & {
    background: #131313b3;
    border-radius: 9px;
    bottom: 11px;
    line-height: 18px;
    padding: 0 8px;
    position: absolute;
    z-index: 1;

    > * {
      color: #fff;
      font-size: 12px;
      font-weight: 500;
    }
  }
`;

const Return = styled.span`
  position: absolute;
  inset-inline-end: 6px;
  top: 6px;
  z-index: 1;

  > button {
    background: var(--color-theme-selected-bg);
    border-radius: 50%;
    height: 34px;
    width: 34px;
  }
  .video > & > button {
    background: #131313b3;
    color: #fff;
  }
`;
