/** How a row asks the list around it to bring a loaded message into view. */
import { createContext } from 'react';

export type ScrollToMessageReason =
  | 'load-more-top'
  | 'load-more-bottom'
  | 'quote-or-search-result'
  | 'go-to-bottom'
  | 'unread-indicator';

export type ScrollToLoadedMessage = (messageId: string, reason: ScrollToMessageReason) => void;

/** Without a list around the row nothing scrolls. */
export const ScrollToLoadedMessageContext = createContext<ScrollToLoadedMessage>(() => {});
