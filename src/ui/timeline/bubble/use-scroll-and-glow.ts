/** Brings the message that the conversation was opened at into view, and tells whether it glows. */
import { useContext, useLayoutEffect, useState } from 'react';
import { useSelector, useStore } from 'react-redux';
import type { StoreState } from '../../../state/store';
import { getQuotedMessageToAnimate, getShouldHighlightMessage } from '../../../state/timeline';
import { ScrollToLoadedMessageContext } from '../scroll-to-message';

export function useScrollAndGlow(messageId: string): boolean {
  const scrollToLoadedMessage = useContext(ScrollToLoadedMessageContext);
  const { getState } = useStore<StoreState>();
  const isTarget = useSelector(
    (state: StoreState) => getQuotedMessageToAnimate(state) === messageId,
  );
  const [isGlowing, setIsGlowing] = useState(false);
  useLayoutEffect(() => {
    // The scroll itself asks for the highlight of its target.
    setIsGlowing(isTarget && getShouldHighlightMessage(getState()));
    if (isTarget) {
      scrollToLoadedMessage(messageId, 'quote-or-search-result');
    }
  }, [isTarget, messageId, getState, scrollToLoadedMessage]);
  return isGlowing;
}
