/** The chats: the search box, those who wait for an answer, and the conversations or what was found. */
import { useDeferredValue } from 'react';
import { useSelector } from 'react-redux';
import { search } from '../../messaging/actions/search';
import {
  getConversationRequests,
  getLeftPaneConversationIds,
  getUnreadConversationRequests,
} from '../../state/conversation-list';
import { getSearchResults, isSearching } from '../../state/search';
import { getOverlayMode } from '../../state/section';
import { MivraSearchInput } from '../kit/MivraSearchInput';
import { ConversationList } from './ConversationList';
import { WithConversationMenus } from './ConversationMenus';
import { MessageRequestsBanner } from './MessageRequestsBanner';
import { OverlayMessage } from './OverlayMessage';
import { OverlayMessageRequest } from './OverlayMessageRequest';
import { Panel } from './Panel';
import { SearchResults } from './SearchResults';

export function LeftPaneMessageSection() {
  const conversationIds = useSelector(getLeftPaneConversationIds);
  const hasUnreadRequests = useSelector(getUnreadConversationRequests).length > 0;
  const hasRequests = useSelector(getConversationRequests).length > 0;
  const overlayMode = useSelector(getOverlayMode);
  // Whoever opens the last unread request goes on seeing where it came from.
  const showsRequests = overlayMode === 'message-requests' && hasRequests;
  if (conversationIds.length === 0 && !hasUnreadRequests && !showsRequests) {
    return null;
  }
  switch (overlayMode) {
    case undefined:
      return (
        <Panel>
          <MivraSearchInput search={search} />
          <WithConversationMenus>
            <Chats ids={conversationIds} />
          </WithConversationMenus>
        </Panel>
      );
    case 'message':
      return <OverlayMessage />;
    case 'message-requests':
      return <OverlayMessageRequest />;
    default:
      return <Panel />;
  }
}

function Chats({ ids }: { readonly ids: readonly string[] }) {
  const isSearchOn = useSelector(isSearching);
  // Typing goes before drawing what was found.
  const results = useDeferredValue(useSelector(getSearchResults));
  if (isSearchOn) {
    return <SearchResults {...results} />;
  }
  return (
    <>
      <MessageRequestsBanner />
      <ConversationList ids={ids} aria-label="All Chats" />
    </>
  );
}
