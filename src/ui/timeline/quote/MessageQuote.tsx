/** The quote in a bubble. A click leads to the quoted message. */
import { openQuotedMessage } from '../../../messaging/actions/open-quoted-message';
import type { MessageRow } from '../../../state/timeline';
import { Quote } from './Quote';

interface Props {
  /** The one that answers. */
  readonly message: MessageRow;
  /** The dialog with the details would stay above the quoted message. */
  readonly isDetailView?: boolean;
}

export const MessageQuote = ({ message: { quote, direction, convoId }, isDetailView }: Props) =>
  quote?.sender && quote.messageId ? (
    <Quote
      {...quote}
      isIncoming={direction === 'incoming'}
      onClick={isDetailView ? undefined : () => openQuotedMessage(quote, convoId)}
    />
  ) : null;
