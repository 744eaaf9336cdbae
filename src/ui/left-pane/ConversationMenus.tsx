/** The menus of a conversation: in its header, and in the lists. */
import { type MouseEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { conversationOperations } from '../../messaging/actions/conversation-operations';
import { getSelectedConversationKey } from '../../state/conversations';
import { useConversationPropsById } from '../../state/hooks';
import { getFocusedSection, SectionType } from '../../state/section';
import { ContextMenu, showContextMenu } from '../kit/ContextMenu';
import { toMenuEntries } from '../kit/operation-entries';

const { pin, disappearingMessages, addModerators, removeModerators, editGroup } =
  conversationOperations;

const HEADER_MENU = Object.values(conversationOperations);

/** What is done from inside a conversation only. */
const HEADER_ONLY = [disappearingMessages, addModerators, removeModerators, editGroup];
const ROW_MENU = HEADER_MENU.filter(operation => !HEADER_ONLY.includes(operation));

/** Of the open conversation. Its opener calls `showContextMenu` with the same id. */
export function ConversationHeaderMenu({ triggerId }: { readonly triggerId: string }) {
  const conversationId = useSelector(getSelectedConversationKey);
  return (
    <ConversationMenu id={triggerId} conversationId={conversationId} operations={HEADER_MENU} />
  );
}

const ROW_MENU_ID = 'conversation-row-menu';

/** Gives every conversation row in it the menu. They share one: there may be a thousand. */
export function WithConversationMenus({ children }: { readonly children: ReactNode }) {
  const [conversationId, setConversationId] = useState<string>();

  function open(event: MouseEvent<HTMLElement>) {
    const row = (event.target as Element).closest<HTMLElement>('[data-conversation-id]');
    if (row) {
      flushSync(() => setConversationId(row.dataset.conversationId));
      showContextMenu(ROW_MENU_ID, event);
    }
  }
  return (
    <>
      <Rows onContextMenu={open}>{children}</Rows>
      <ConversationMenu id={ROW_MENU_ID} conversationId={conversationId} operations={ROW_MENU} />
    </>
  );
}

const Rows = styled.div`
  display: contents;
`;

interface MenuProps {
  readonly id: string;
  readonly conversationId: string | undefined;
  readonly operations: typeof HEADER_MENU;
}

function ConversationMenu({ id, conversationId, operations }: MenuProps) {
  const conversation = useConversationPropsById(conversationId);
  const isInChats = useSelector(getFocusedSection) === SectionType.Message;
  // Elsewhere nobody would see what is pinned.
  const offered = isInChats ? operations : operations.filter(operation => operation !== pin);
  return conversation && <ContextMenu id={id} entries={toMenuEntries(offered, conversation)} />;
}
