/** The quote in a bubble. A click leads to the quoted message. */
import { openQuotedMessage } from '../../../messaging/actions/open-quoted-message';
import type { PropsForQuote } from '../../../state/message-props';
import { Quote } from './Quote';

interface Props {
  readonly quote: PropsForQuote;
  /** The message that answers. */
  readonly isIncoming: boolean;
  /** The dialog with the details would stay above the quoted message. */
  readonly isDetailView?: boolean;
}

export const MessageQuote = ({ quote, isIncoming, isDetailView }: Props) =>
  quote.sender && quote.messageId ? (
    <Quote
      {...quote}
      isIncoming={isIncoming}
      onClick={isDetailView ? undefined : () => openQuotedMessage(quote)}
    />
  ) : null;
