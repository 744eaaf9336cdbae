/** What the search found: conversations by their names, then messages by their words. */
import { useMemo } from 'react';
import { styled } from 'styled-components';
import type { SearchHit } from '../../data/message-record';
import type { SearchResults as Found } from '../../state/search';
import { comeLate } from '../kit/motion';
import { type VirtualRow, VirtualRows } from '../kit/VirtualRows';
import { CONVERSATION_ROW_HEIGHT, ConversationListItem } from './ConversationListItem';
import { MessageSearchResult } from './MessageSearchResult';
import { LIST_HEADING_HEIGHT, ListHeading } from './Panel';

/**
 * There is no tag for the kind of a row: SearchResults asks which of the three properties is
 * there, so a row must carry exactly one of them.
 */
type Row = VirtualRow &
  (
    | { readonly heading: string }
    | { readonly conversationId: string }
    | { readonly message: SearchHit }
  );

export function SearchResults({ contactsAndGroups, messages, searchTerm }: Found) {
  // The search term is no dependency, as no row contains it; it only matters where nothing was
  // found. Both parts share one flat list, each behind its own heading.
  const rows = useMemo<Row[]>(
    () => [
      ...headingOf(i18n('conversationsHeader'), contactsAndGroups),
      ...contactsAndGroups.map(({ id }) => ({
        id,
        conversationId: id,
        height: CONVERSATION_ROW_HEIGHT,
      })),
      ...headingOf(`${i18n('messagesHeader')}: ${messages.length}`, messages),
      ...messages.map(message => ({ id: message.id, message, height: CONVERSATION_ROW_HEIGHT })),
    ],
    [contactsAndGroups, messages],
  );
  // Headings come only with a part that has hits, so zero rows means that both lists are empty.
  if (rows.length === 0) {
    return <NothingFound role="status">{i18n('noSearchResults', searchTerm)}</NothingFound>;
  }
  return (
    <VirtualRows rows={rows}>
      {(row, tabIndex) => {
        // The order matters for types as well: once headings are dealt with, a row without a
        // message must have a conversationId.
        if ('heading' in row) {
          return <ListHeading>{row.heading}</ListHeading>;
        }
        return 'message' in row ? (
          <MessageSearchResult message={row.message} tabIndex={tabIndex} />
        ) : (
          <ConversationListItem
            conversationId={row.conversationId}
            tabIndex={tabIndex}
            isSearchHit
          />
        );
      }}
    </VirtualRows>
  );
}

/**
 * The text doubles as the row's id, so the headings must differ. That of the messages holds their
 * count, so its id changes when 2 hits become 3.
 */
const headingOf = (heading: string, found: readonly unknown[]): Row[] =>
  found.length > 0 ? [{ id: heading, heading, isHeading: true, height: LIST_HEADING_HEIGHT }] : [];

/** Waits a moment: the first results may be on their way. */
const NothingFound = styled.p`
  animation: ${comeLate} 0.3s;
  color: var(--color-text-subtle);
  margin: 0;
  overflow-wrap: anywhere;
  padding: 20px 14px;
  text-align: center;
`;
