/** The name of a conversation in a list. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { type ConversationModelProps, getUsername } from '../../state/conversation-props';
import { isSearching } from '../../state/search';
import { oneLine } from '../kit/Text';

/**
 * If getUsername gives "Bob" and the contact's name is "robert", a search shows "robert (Bob)" and
 * other lists show "Bob". Without a nickname or a name the username stands alone, and our own
 * conversation has a fixed title in either case.
 */
export function UserItem({ conversation }: { readonly conversation: ConversationModelProps }) {
  const isFound = useSelector(isSearching);
  const { isMe, isPrivate, hasNickname, name, unreadCount } = conversation;
  const username = getUsername(conversation);
  // The search finds contacts by both names.
  const shownName =
    isFound && isPrivate && hasNickname && name ? `${name} (${username})` : username;
  return (
    <Name
      dir="auto"
      className={unreadCount ? 'unread' : undefined}
      // An id is none.
      style={{ textTransform: username === conversation.id ? 'none' : undefined }}
    >
      {isMe ? i18n('noteToSelf') : shownName}
    </Name>
  );
}

/**
 * Capitalizing would alter the first letter of an id, hence the inline style, which overrides this
 * rule.
 */
const Name = styled.span`
  flex: 1;
  font-size: var(--font-size-md);
  font-weight: 500;
  text-transform: capitalize;
  ${oneLine}

  &.unread {
    font-weight: 600;
  }
`;
