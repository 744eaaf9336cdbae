/** All contacts, without what they wrote. No section of the window leads here yet. */
import { useMemo } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getDirectContacts } from '../../state/conversation-list';
import { useConversationUsername, useIsMe } from '../../state/hooks';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { oneLine } from '../kit/Text';
import { VirtualRows } from '../kit/VirtualRows';
import { CONTACT_ROW_HEIGHT, ConversationListItem } from './ConversationListItem';
import { WithConversationMenus } from './ConversationMenus';
import { Panel } from './Panel';
import { LeftPaneSectionHeader } from './SectionHeader';

export function LeftPaneContactSection() {
  const contacts = useSelector(getDirectContacts);
  const rows = useMemo(
    () => contacts.map(({ id }) => ({ id, height: CONTACT_ROW_HEIGHT })),
    [contacts],
  );
  return (
    <Panel>
      <LeftPaneSectionHeader />
      <WithConversationMenus>
        <VirtualRows rows={rows} aria-label={i18n('contactsHeader')}>
          {({ id }, tabIndex) => (
            <ConversationListItem conversationId={id} tabIndex={tabIndex} isContact />
          )}
        </VirtualRows>
      </WithConversationMenus>
    </Panel>
  );
}

interface ContactListItemProps {
  readonly pubkey: string;
  readonly onClick?: () => void;
}

/** A contact where there is little room. */
export function ContactListItem({ pubkey, onClick }: ContactListItemProps) {
  const name = useConversationUsername(pubkey);
  const isMe = useIsMe(pubkey);
  return (
    <Contact as={onClick ? 'button' : 'div'} onClick={onClick}>
      <Avatar size={AvatarSize.S} pubkey={pubkey} />
      <span dir="auto">{isMe ? i18n('you') : name}</span>
    </Contact>
  );
}

const Contact = styled.div`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 12px;
  color: inherit;
  display: flex;
  font: inherit;
  gap: 10px;
  padding: 4px 8px;
  text-align: start;
  width: 100%;

  &:is(button) {
    cursor: pointer;
    transition: background-color var(--default-duration);

    &:hover {
      background: var(--color-clickable-hovered);
    }
  }
  span {
    ${oneLine}
  }
`;
