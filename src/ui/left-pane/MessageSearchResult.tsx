/** A message that the search found. A click opens its conversation there. */
import { memo } from 'react';
import { styled } from 'styled-components';
import type { SearchHit } from '../../data/message-record';
import { openConversationToSpecificMessage } from '../../messaging/conversations/open-conversation';
import {
  useConversationUsernameOrShorten,
  useConversationVynHolder,
  useIsMe,
  useIsPrivate,
} from '../../state/hooks';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { ContactName } from '../kit/ContactName';
import { MessageBodyHighlight } from '../kit/message-body/MessageBodyHighlight';
import { oneLine } from '../kit/Text';
import { Timestamp } from '../kit/Timestamp';
import { CONVERSATION_ROW_HEIGHT } from './ConversationListItem';

interface Props {
  readonly message: SearchHit;
  readonly tabIndex?: 0 | -1;
}

export const MessageSearchResult = memo(function MessageSearchResult({ message, tabIndex }: Props) {
  const { id, conversationId, source, snippet } = message;
  const isNoteToSelf = useIsMe(conversationId);
  const isPrivate = useIsPrivate(conversationId);
  const isVynHolder = useConversationVynHolder(isPrivate ? source : conversationId);
  return (
    <Hit
      type="button"
      tabIndex={tabIndex}
      onClick={() =>
        openConversationToSpecificMessage({
          conversationKey: conversationId,
          messageIdToNavigateTo: id,
          shouldHighlightMessage: true,
        })
      }
    >
      <Avatar size={AvatarSize.L} pubkey={conversationId} isVynHolder={isVynHolder} />
      <span className="texts">
        <span className="title">
          {isNoteToSelf ? i18n('noteToSelf') : <ContactName pubkey={conversationId} />}
        </span>
        <Timestamp timestamp={message.serverTimestamp || message.sent_at || message.received_at} />
        <span className="line">
          {!isPrivate && source && <Author id={source} />}
          <span className="excerpt" dir="auto">
            <MessageBodyHighlight text={snippet ?? ''} isGroup={!isPrivate} />
          </span>
        </span>
      </span>
    </Hit>
  );
});

/** However long the name is, it leaves room for what was found. */
function Author({ id }: { readonly id: string }) {
  const username = useConversationUsernameOrShorten(id);
  return (
    <span className="author">
      <bdi>{useIsMe(id) ? i18n('you') : username}</bdi>
    </span>
  );
}

const Hit = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 16px;
  color: inherit;
  cursor: pointer;
  display: flex;
  font: inherit;
  gap: 11px;
  height: ${CONVERSATION_ROW_HEIGHT - 4}px;
  padding: 9px;
  text-align: start;
  transition: background-color var(--default-duration);
  width: 100%;

  &:hover {
    background: var(--color-conversation-item-selected);
  }
  &:focus-visible {
    outline-offset: -2px;
  }

  .texts {
    display: grid;
    flex: 1;
    line-height: 1.35;
    min-width: 0;
  }
  .title {
    font-size: var(--font-size-md);
    font-weight: 500;
    ${oneLine}
  }
  .line {
    color: var(--color-last-msg-txt);
    display: flex;
    font-size: 13px;
    min-width: 0;
  }
  .author {
    display: flex;
    flex: none;
    max-width: 40%;

    &::after {
      content: ':\\00a0';
    }
    > bdi {
      ${oneLine}
    }
  }
  .excerpt {
    ${oneLine}

    * {
      display: inline;
      user-select: none;
    }
  }
`;
