/** The chats: the search box, those who wait for an answer, and the conversations or what was found. */
import { useDeferredValue, useEffect, useMemo, useRef } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { search } from '../../messaging/actions/run-search';
import { getConversationRequests, getLeftPaneConversationIds } from '../../state/conversation-list';
import { getSelectedConversationKey } from '../../state/conversations';
import { getSearchResults, isSearching } from '../../state/search';
import { getOverlayMode, setOverlayMode } from '../../state/section';
import { VirtualRows } from '../kit/VirtualRows';
import { CONVERSATION_ROW_HEIGHT, ConversationListItem } from './ConversationListItem';
import { WithConversationMenus } from './ConversationMenus';
import { LeftPaneBanner } from './LeftPaneBanner';
import { MessageRequestsBanner } from './MessageRequestsBanner';
import { MivraSearchInput } from './MivraSearchInput';
import { OverlayCallHistory } from './OverlayCallHistory';
import { OverlayClosedGroup } from './OverlayClosedGroup';
import { OverlayMessage } from './OverlayMessage';
import { MessageRequests, OverlayMessageRequest } from './OverlayMessageRequest';
import { OverlayOpenGroup } from './OverlayOpenGroup';
import { ListHeading, Panel } from './Panel';
import { SearchResults } from './SearchResults';

export function LeftPaneMessageSection() {
  const dispatch = useDispatch();
  const conversationIds = useSelector(getLeftPaneConversationIds);
  const hasRequests = useSelector(getConversationRequests).length > 0;
  const overlayMode = useSelector(getOverlayMode);
  const areAllAnswered = overlayMode === 'message-requests' && !hasRequests;
  useEffect(() => {
    if (areAllAnswered) {
      dispatch(setOverlayMode(undefined));
    }
  }, [areAllAnswered, dispatch]);
  const chats = useRef<HTMLElement>(null);
  useEffect(() => {
    if (overlayMode === 'message-requests') {
      return () => {
        // What had the focus is gone. The keyboard goes on among the chats.
        if (document.activeElement === document.body) {
          chats.current?.querySelector<HTMLElement>('li button[tabindex="0"]')?.focus();
        }
      };
    }
  }, [overlayMode]);
  if (conversationIds.length === 0 && !hasRequests) {
    return null;
  }
  switch (overlayMode) {
    case undefined:
      return (
        <Panel ref={chats}>
          <LeftPaneBanner />
          <MivraSearchInput search={search} />
          <WithConversationMenus>
            <Chats conversationIds={conversationIds} />
          </WithConversationMenus>
        </Panel>
      );
    case 'message':
      return <OverlayMessage />;
    case 'closed-group':
      return <OverlayClosedGroup />;
    case 'open-group':
      return <OverlayOpenGroup />;
    case 'message-requests':
      return <OverlayMessageRequest />;
    case 'call-history':
      return <OverlayCallHistory />;
  }
}

function Chats({ conversationIds }: { readonly conversationIds: readonly string[] }) {
  const isSearchOn = useSelector(isSearching);
  // Typing goes before drawing what was found.
  const results = useDeferredValue(useSelector(getSearchResults));
  const openId = useSelector(getSelectedConversationKey);
  const rows = useMemo(
    () => conversationIds.map(id => ({ id, height: CONVERSATION_ROW_HEIGHT })),
    [conversationIds],
  );
  if (isSearchOn) {
    return <SearchResults {...results} />;
  }
  if (rows.length === 0) {
    // Whoever is new finds those who wrote in the place of the chats.
    return (
      <>
        <ListHeading>{i18n('messageRequests')}</ListHeading>
        <MessageRequests />
      </>
    );
  }
  return (
    <>
      <MessageRequestsBanner />
      <VirtualRows rows={rows} startId={openId}>
        {({ id }, tabIndex) => <ConversationListItem conversationId={id} tabIndex={tabIndex} />}
      </VirtualRows>
    </>
  );
}
