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
import type { StoreState } from '../../state/store';
import {
  getMostRecentMessageId,
  getQuotedMessageToAnimate,
  getYoungestMessageId,
  isReadingAlong,
} from '../../state/timeline';
import { onRowInView } from './row-in-view';
import { observeRow } from './row-visibility';
import { ScrollToLoadedMessageContext } from './scroll-to-message';

interface Props extends ComponentPropsWithoutRef<'article'> {
  readonly messageId: string;
  readonly receivedAt: number | undefined;
  readonly isUnread: boolean;
}

export function ReadableMessage({ messageId, receivedAt, isUnread, ...rest }: Props) {
  const element = useRef<HTMLElement>(null);
  const { getState, dispatch } = useStore<StoreState>();
  const scrollToLoadedMessage = useContext(ScrollToLoadedMessageContext);

  const onReport = useEffectEvent((isInView: boolean, cameUnnoticed: boolean) =>
    onRowInView({ messageId, receivedAt, isUnread, cameUnnoticed }, isInView, getState(), dispatch),
  );
  // The newest message may be in view already when it becomes that: the one after it is gone.
  const isMostRecent = useSelector(
    (state: StoreState) => getMostRecentMessageId(state) === messageId,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reports anew
  useEffect(
    () => (element.current ? observeRow(element.current, onReport) : undefined),
    [isMostRecent],
  );

  const onAppear = useEffectEvent(() => {
    if (isAwaited(getState(), messageId)) {
      scrollToLoadedMessage(messageId, 'go-to-bottom');
    }
  });
  useLayoutEffect(onAppear, []);

  return <article id={`msg-${messageId}`} ref={element} {...rest} />;
}

/** The newest message shows itself, unless the user is busy elsewhere in the conversation. */
const isAwaited = (state: StoreState, messageId: string) =>
  getYoungestMessageId(state) === messageId &&
  !getQuotedMessageToAnimate(state) &&
  isReadingAlong(state);
