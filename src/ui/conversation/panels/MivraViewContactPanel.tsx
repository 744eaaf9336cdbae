/** The contacts that a message shares. The sender chose their names and ids, which may be anything. */
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { PubKey } from '../../../core/pubkey';
import { startSharedChat } from '../../../messaging/actions/start-chat';
import { updateViewContactPanel, type ViewContactPanel } from '../../../state/conversations';
import { useConversationVynHolder } from '../../../state/hooks';
import { getTheme } from '../../../state/theme';
import { ContactBubbleChatIcon } from '../../icons/pictures/ContactBubbleChatIcon';
import { Avatar, AvatarSize } from '../../kit/Avatar';
import { MEMBER_ROW_HEIGHT } from '../../kit/MemberChoice';
import { MemberRow, Names } from '../../kit/MemberListItem';
import { VirtualRows } from '../../kit/VirtualRows';
import { SidePanel } from './SidePanel';

/** An id may stand as a name. */
const LONGEST_NAME = 64;

export function MivraViewContactPanel({ isIncoming, names, addresses }: ViewContactPanel) {
  const dispatch = useDispatch();
  return (
    <SidePanel title="View Contacts" onClose={() => dispatch(updateViewContactPanel(null))}>
      <List>
        <VirtualRows
          rows={addresses.map((address, place) => ({
            id: String(place),
            height: MEMBER_ROW_HEIGHT,
            address,
            name: names[place] ?? '',
          }))}
          aria-label="View Contacts"
        >
          {({ address, name }, tabIndex) => (
            <Contact address={address} name={name} isIncoming={isIncoming} tabIndex={tabIndex} />
          )}
        </VirtualRows>
      </List>
    </SidePanel>
  );
}

interface ContactProps {
  readonly address: string;
  readonly name: string;
  readonly isIncoming: boolean;
  readonly tabIndex: 0 | -1;
}

function Contact({ address, name, isIncoming, tabIndex }: ContactProps) {
  const isDark = useSelector(getTheme) === 'dark';
  const isVynHolder = useConversationVynHolder(address);
  return (
    <MemberRow as="div">
      <Avatar size={AvatarSize.M} pubkey={address} forcedName={name} isVynHolder={isVynHolder} />
      <Names>
        <b dir="auto" style={{ textTransform: name === address ? 'none' : undefined }}>
          {shorten(name)}
        </b>
        <code>{address}</code>
      </Names>
      {PubKey.isAccountId(address) && (
        <Talk
          type="button"
          aria-label={i18n('message')}
          tabIndex={tabIndex}
          onClick={() => startSharedChat(address, isIncoming)}
        >
          <ContactBubbleChatIcon color={isDark ? 'white' : '#C5C5C5'} />
        </Talk>
      )}
    </MemberRow>
  );
}

const shorten = (name: string) =>
  name.length > LONGEST_NAME ? `${name.slice(0, 8)}.....${name.slice(-8)}` : name;

const List = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  padding: 0 8px 8px;
`;

const Talk = styled.button`
  align-items: center;
  background: var(--color-conversation-item-selected);
  border: 0;
  border-radius: 14px;
  cursor: pointer;
  display: flex;
  flex: none;
  height: 44px;
  justify-content: center;
  outline-offset: -2px;
  width: 44px;

  :root[data-theme='light'] & {
    box-shadow: var(--color-mivra-shadow);
  }
  svg {
    height: 20px;
    width: 24px;
  }
`;
