/** What every row of the timeline stands in: it notices when the row is seen, and leads the list to new messages. */
import {
  type ComponentPropsWithoutRef,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { useSelector, useStore } from 'react-redux';
import { styled } from 'styled-components';
import { getIsAppFocused } from '../../state/section';
import type { StoreState } from '../../state/store';
import {
  getConversationHasUnread,
  getQuotedMessageToAnimate,
  getShowScrollButton,
  getYoungestMessageId,
} from '../../state/timeline';
import { onRowInView } from './row-in-view';
import { observeRow } from './row-visibility';
import { ScrollToLoadedMessageContext } from './scroll-to-message';

interface Props extends ComponentPropsWithoutRef<'div'> {
  readonly messageId: string;
  readonly receivedAt: number | undefined;
  readonly isUnread: boolean;
}

export function ReadableMessage({ messageId, receivedAt, isUnread, children, ...rest }: Props) {
  const element = useRef<HTMLDivElement>(null);
  const { getState, dispatch } = useStore<StoreState>();
  const isAppFocused = useSelector(getIsAppFocused);
  const onReport = useEffectEvent((isInView: boolean) => {
    if (isAppFocused) {
      onRowInView({ messageId, receivedAt, isUnread }, isInView, getState(), dispatch);
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: back in the window, the user sees what is there already
  useEffect(
    () => (element.current ? observeRow(element.current, onReport) : undefined),
    [isAppFocused],
  );
  useScrollToNewest(messageId);
  return (
    <Row id={`msg-${messageId}`} ref={element} {...rest}>
      {children}
    </Row>
  );
}

/** Once in its life the newest row brings itself into view, unless the user is busy elsewhere in the conversation. */
function useScrollToNewest(messageId: string): void {
  const scrollToLoadedMessage = useContext(ScrollToLoadedMessageContext);
  const hasScrolled = useRef(false);
  const isElsewhere = useSelector((state: StoreState) => Boolean(getQuotedMessageToAnimate(state)));
  const isAwaited = useSelector(
    (state: StoreState) =>
      getYoungestMessageId(state) === messageId &&
      !getShowScrollButton(state) &&
      !getConversationHasUnread(state),
  );
  useLayoutEffect(() => {
    if (!hasScrolled.current && (isElsewhere || isAwaited)) {
      hasScrolled.current = true;
      if (!isElsewhere) {
        scrollToLoadedMessage(messageId, 'go-to-bottom');
      }
    }
  }, [isElsewhere, isAwaited, messageId, scrollToLoadedMessage]);
}

const Row = styled.div`
  flex: none;
  position: relative;
`;
