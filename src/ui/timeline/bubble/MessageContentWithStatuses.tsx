/** A bubble with what stands around it: the sender, the status or the countdown, the hover buttons, and the reactions. */
import type { MouseEvent, ReactNode } from 'react';
import { useSelector } from 'react-redux';
import { keyframes, styled } from 'styled-components';
import { replyToMessage } from '../../../messaging/actions/reply';
import type { StoreState } from '../../../state/store';
import { getMessageStatusProps } from '../../../state/timeline';
import { MessageReactions } from '../reactions/MessageReactions';
import { ExpireTimer } from './ExpireTimer';
import { MessageAvatar } from './MessageAvatar';
import { MessageContent } from './MessageContent';
import { MessageStatus } from './MessageStatus';
import { useScrollAndGlow } from './use-scroll-and-glow';

interface Props {
  readonly messageId: string;
  readonly isDetailView?: boolean;
  /** Both in milliseconds. */
  readonly expirationLength?: number;
  readonly expirationTimestamp?: number;
  /** Stands in the place of the bubble. */
  readonly cardDesignTag?: ReactNode;
  /** What hangs beside the bubble. */
  readonly children?: ReactNode;
}

export function MessageContentWithStatuses({ messageId, isDetailView, ...props }: Props) {
  const { expirationLength, expirationTimestamp } = props;
  const message = useSelector((state: StoreState) => getMessageStatusProps(state, messageId));
  const isGlowing = useScrollAndGlow(messageId);
  if (!message) {
    return null;
  }
  const { direction, status } = message;
  const isIncoming = direction === 'incoming';
  const isLeaving =
    expirationLength &&
    expirationTimestamp &&
    (isIncoming || status === 'sent' || status === 'read');
  const state = isLeaving ? (
    <ExpireTimer expirationLength={expirationLength} expirationTimestamp={expirationTimestamp} />
  ) : (
    <MessageStatus status={status} isCorrectSide={isIncoming || !isDetailView} />
  );
  return (
    <StyledMessageContentContainer direction={isIncoming ? 'left' : 'right'}>
      <Band className={isDetailView ? 'detail' : undefined}>
        {!isDetailView && <MessageAvatar messageId={messageId} />}
        {!isIncoming && state}
        <BubblePlace
          className={isGlowing ? 'glowing' : undefined}
          onDoubleClickCapture={event => replyOnDoubleClick(event, messageId)}
        >
          {props.cardDesignTag ?? (
            <MessageContent messageId={messageId} isDetailView={isDetailView} />
          )}
        </BubblePlace>
        {isIncoming && state}
        {props.children}
      </Band>
      {!isDetailView && <MessageReactions messageId={messageId} isIncoming={isIncoming} />}
    </StyledMessageContentContainer>
  );
}

/** A double-click marks a word; who marks several wants to copy them. */
function replyOnDoubleClick(event: MouseEvent, messageId: string): void {
  const selection = getSelection();
  if (!selection?.toString().includes(' ')) {
    event.preventDefault();
    selection?.removeAllRanges();
    replyToMessage(messageId);
  }
}

/** Lays its children at the side of whoever speaks. */
export const StyledMessageContentContainer = styled.div<{ direction: 'left' | 'right' }>`
  align-items: ${({ direction }) => (direction === 'left' ? 'flex-start' : 'flex-end')};
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;
`;

const Band = styled.div`
  align-items: center;
  display: flex;
  gap: 8px;
  max-width: 65%;
  position: relative;

  &.detail {
    max-width: 77%;
  }
`;

const fade = keyframes`
  from { box-shadow: 0 0 10px 1px #00b504; }
`;

const BubblePlace = styled.div`
  min-width: 0;

  &.glowing .bubble {
    animation: ${fade} 2s linear;
  }
`;
