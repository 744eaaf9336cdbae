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
    <MessageQuote message={message} isDetailView={isDetailView} />
    {children}
    {!isDetailView && <BubbleTime timestamp={message.timestamp} />}
  </Bubble>
);
