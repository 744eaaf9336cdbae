/** The shape of what speaks: messages, the cards in their place, and calls. */
import type { ReactNode } from 'react';
import { styled } from 'styled-components';
import { formatClockTime } from '../../../core/time-text';
import type { MessageDirection } from '../../../data/message-record';
import { IncomingMsgTailIcon } from '../../icons/pictures/IncomingMsgTailIcon';
import { OutgoingMsgTailIcon } from '../../icons/pictures/OutgoingMsgTailIcon';
import { tooltip } from '../../kit/TooltipHost';

interface Props {
  readonly direction: MessageDirection;
  /** Only the last of a series has one. */
  readonly hasTail: boolean;
  readonly className?: string;
  readonly fullTime?: string;
  readonly children: ReactNode;
}

export function Bubble({ direction, hasTail, className = '', fullTime, children }: Props) {
  return (
    <Place className={`${direction} ${hasTail ? 'with-tail' : ''} ${className}`}>
      {hasTail && (direction === 'incoming' ? <IncomingMsgTailIcon /> : <OutgoingMsgTailIcon />)}
      <div className="bubble" {...(fullTime && tooltip(fullTime))}>
        {children}
      </div>
    </Place>
  );
}

/** Stands at the lower end of a bubble. */
export const BubbleTime = ({ timestamp }: { readonly timestamp: number }) =>
  timestamp > 0 && <time className="bubble-time">{formatClockTime(timestamp)}</time>;

/** One rule set for all parts: hundreds of bubbles are drawn while one scrolls. */
const Place = styled.div`
  min-width: 0;
  padding: 0 7px;
  position: relative;

  > .bubble {
    background: var(--color-received-message-background);
    border-radius: 16px;
    color: var(--color-received-message-text);
    min-width: 93px;
    /* Letters can carry hundreds of accents, which would cover what others say above and below. */
    overflow: clip;
    overflow-clip-margin: 3px;
    padding: 10px 15px;
    position: relative;
  }
  &.outgoing > .bubble {
    background: var(--sent-bubble);
    color: #fff;
  }
  &.outgoing .markdown-quote {
    border-color: #fff;
  }
  &.incoming.with-tail > .bubble {
    border-end-start-radius: 4px;
  }
  &.outgoing.with-tail > .bubble {
    border-end-end-radius: 4px;
  }

  /* The tail. */
  > svg {
    bottom: 0;
    inset-inline-start: 0;
    position: absolute;
  }
  &.outgoing > svg {
    inset-inline-start: auto;
    inset-inline-end: 0;
  }
  :root[data-theme='light'] &.incoming {
    filter: drop-shadow(0 0 2px #00000029);
  }

  .bubble-time {
    bottom: 9px;
    color: var(--color-chat-timestamp);
    font-size: 11px;
    line-height: 16px;
    position: absolute;
    inset-inline-end: 13px;
    user-select: none;
  }
  &.outgoing .bubble-time {
    color: #fff;
  }

  &.files-only > .bubble {
    padding: 8px 8px 28px;
  }
  &.with-files > .bubble {
    width: min(500px, 100%);
  }
  &.with-preview > .bubble {
    max-width: 100%;
    width: 370px;
  }
  /* One that is missing is a file like any other. */
  &.lone-gif:has(.pictures) {
    > .bubble {
      background: none;
    }
    .bubble-time {
      color: var(--color-text-subtle);
    }
  }

  /* Chips cover the lower end. */
  &.with-reactions {
    > .bubble {
      padding-bottom: 22px;
    }
    .bubble-time {
      bottom: 21px;
    }
    /* Under them there is no last line that the time could share. */
    &.files-only > .bubble {
      padding-bottom: 40px;
    }
  }
`;
