/** The quote in a bubble. A click leads to the quoted message. */
import { useSelector } from 'react-redux';
import { openQuotedMessage } from '../../../messaging/actions/open-quoted-message';
import type { StoreState } from '../../../state/store';
import { getMessageQuoteProps } from '../../../state/timeline';
import { Quote } from './Quote';

interface Props {
  readonly messageId: string;
  /** The dialog with the details would stay above the quoted message. */
  readonly isDetailView?: boolean;
}

export function MessageQuote({ messageId, isDetailView }: Props) {
  const { quote, direction } =
    useSelector((state: StoreState) => getMessageQuoteProps(state, messageId)) ?? {};
  return quote?.sender && quote.messageId ? (
    <Quote
      {...quote}
      isIncoming={direction === 'incoming'}
      onClick={isDetailView ? undefined : () => openQuotedMessage(quote)}
    />
  ) : null;
}
