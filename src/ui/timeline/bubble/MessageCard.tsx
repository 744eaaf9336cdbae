/** The bubble of a message that is a card. */
import type { ReactNode } from 'react';
import type { MessageRow } from '../../../state/timeline';
import { MessageQuote } from '../quote/MessageQuote';
import { Bubble, BubbleTime } from './Bubble';

interface Props {
  readonly message: MessageRow;
  readonly isDetailView?: boolean;
  readonly children: ReactNode;
}

export const MessageCard = ({ message, isDetailView, children }: Props) => (
  <Bubble
    direction={message.direction}
    hasTail={message.lastMessageOfSeries && !isDetailView}
    className={message.reacts && !isDetailView ? 'with-reactions' : undefined}
  >
    {message.quote && (
      <MessageQuote
        quote={message.quote}
        isIncoming={message.direction === 'incoming'}
        isDetailView={isDetailView}
      />
    )}
    {children}
    {!isDetailView && <BubbleTime timestamp={message.timestamp} />}
  </Bubble>
);
