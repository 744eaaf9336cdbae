/** One conversation in a list. It reads its own record, and is drawn again only when that changes. */
import { type MouseEvent, memo, useId } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { openConversationWithMessages } from '../../messaging/conversations/open-conversation';
import type { ConversationModelProps } from '../../state/conversation-props';
import { getSelectedConversationKey } from '../../state/conversations';
import { useConversationPropsById } from '../../state/hooks';
import type { StoreState } from '../../state/store';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { MessageBody } from '../kit/message-body/MessageBody';
import { oneLine } from '../kit/Text';
import { Timestamp } from '../kit/Timestamp';
import { TypingAnimation } from '../kit/TypingAnimation';
import { ListItemBadges } from './ListItemBadges';
import { UserItem } from './UserItem';

/** Pixels, with the gap below it. */
export const CONVERSATION_ROW_HEIGHT = 82;

interface Props {
  readonly conversationId: string;
  readonly tabIndex?: 0 | -1;
  /** A found one shows no bar for mentions. */
  readonly isSearchHit?: boolean;
}

export const ConversationListItem = memo(function ConversationListItem({
  conversationId: id,
  tabIndex,
  isSearchHit,
}: Props) {
  const conversation = useConversationPropsById(id);
  const isSelected = useSelector((state: StoreState) => getSelectedConversationKey(state) === id);
  const textId = useId();
  if (!conversation) {
    return null;
  }
  const { unreadCount, mentionedUs } = conversation;
  const open = () => openConversationWithMessages({ conversationKey: id });
  const looks = [
    Boolean(unreadCount) && 'unread',
    Boolean(unreadCount && mentionedUs) && !isSearchHit && 'mentioned',
    isSelected && 'selected',
  ];
  return (
    <Row
      className={looks.filter(Boolean).join(' ')}
      data-conversation-id={id}
      onMouseDown={(event: MouseEvent) => {
        if (event.button === 0) {
          open();
        }
      }}
    >
      <OpenButton
        type="button"
        tabIndex={tabIndex}
        aria-labelledby={textId}
        aria-current={isSelected || undefined}
        onClick={event => {
          // By keyboard: a mouse has opened it before.
          if (event.detail === 0) {
            open();
          }
        }}
      />
      <Avatar size={AvatarSize.L} pubkey={id} isVynHolder={conversation.isVynHolder} />
      <Texts id={textId}>
        <Line>
          <UserItem conversation={conversation} />
          <ListItemBadges conversation={conversation} tabIndex={tabIndex} />
        </Line>
        <LastMessage conversation={conversation} />
      </Texts>
    </Row>
  );
});

function LastMessage({ conversation }: { readonly conversation: ConversationModelProps }) {
  const { lastMessage, isTyping, isPrivate, activeAt, unreadCount } = conversation;
  // Before the text of a first message is known, its place is there.
  if (!lastMessage?.text && unreadCount !== 1) {
    return null;
  }
  return (
    <Line>
      <Snippet>
        {lastMessage?.text &&
          (isTyping ? (
            <TypingAnimation />
          ) : (
            <MessageBody
              text={lastMessage.text}
              disableLinks
              disableJumbomoji
              isConvoListItem
              isGroup={!isPrivate}
            />
          ))}
      </Snippet>
      <Timestamp timestamp={activeAt} relativeFromNow isConversationListItem />
    </Line>
  );
}

/** Lies under what the row shows, and makes the whole of it a button for the keyboard. */
const OpenButton = styled.button`
  background: none;
  border: 0;
  border-radius: inherit;
  cursor: pointer;
  inset: 0;
  padding: 0;
  position: absolute;

  &:focus-visible {
    outline: 2px solid var(--focus-ring);
    outline-offset: -2px;
  }
`;

const Texts = styled.div`
  display: grid;
  flex: 1;
  gap: 3px;
  min-width: 0;
`;

const Line = styled.div`
  align-items: center;
  display: flex;
  gap: 6px;
  min-width: 0;
`;

const Snippet = styled.div`
  color: var(--color-last-msg-txt);
  flex: 1;
  font-size: 13px;
  min-height: 20px;
  ${oneLine}

  * {
    user-select: none;
  }
  .mention-profile-name-us {
    background: none;
    color: inherit;
    padding: 0;
  }
`;

const Row = styled.div`
  align-items: center;
  border-radius: 16px;
  cursor: pointer;
  display: flex;
  gap: 11px;
  height: ${CONVERSATION_ROW_HEIGHT - 4}px;
  padding: 9px;
  position: relative;
  transition: background-color var(--default-duration);
  user-select: none;

  /* Stands over the button, whose ring it must not cover. */
  > :not(${OpenButton}) {
    position: relative;
  }

  &.unread {
    background: var(--color-conversation-item-has-unread);

    ${Snippet} {
      color: var(--color-text);
    }
  }
  &:hover,
  &.selected {
    background: var(--color-conversation-item-selected);
  }
  [data-theme='light'] &.selected {
    box-shadow: var(--color-mivra-shadow);
  }

  &.mentioned::before {
    background: #108d32;
    border-radius: 0 4px 4px 0;
    bottom: 16px;
    content: '';
    left: 0;
    position: absolute;
    top: 16px;
    width: 4px;
  }
`;
