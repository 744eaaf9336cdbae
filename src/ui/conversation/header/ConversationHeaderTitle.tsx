/** What the open conversation is called, and below it who is there, or when the contact last was. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import {
  type ConversationHeaderTitleProps,
  getConversationHeaderTitleProps,
} from '../../../state/conversation-list';
import { formatMemberCount } from '../../../state/conversation-props';
import { useConversationPropsById, useConversationUsername } from '../../../state/hooks';
import { oneLine } from '../../kit/Text';
import { Timestamp } from '../../kit/Timestamp';
import { TypingAnimation } from '../../kit/TypingAnimation';

export function ConversationHeaderTitle({ onClick }: { readonly onClick: () => void }) {
  const title = useSelector(getConversationHeaderTitleProps);
  const name = useConversationUsername(title?.conversationKey);
  if (!title) {
    return null;
  }
  if (title.isMe) {
    return (
      <Title>
        <b>{i18n('noteToSelf')}</b>
      </Title>
    );
  }
  return (
    <Title as="button" type="button" onClick={onClick}>
      <b dir="auto">{name}</b>
      <Subtitle>
        {title.isGroup ? countMembers(title) : <LastSeen contactId={title.conversationKey} />}
      </Subtitle>
    </Title>
  );
}

/** For screens that tell as much of something else. */
export const ConversationHeaderSubtitle = ({ text }: { readonly text: string }) =>
  text && <Subtitle>{text}</Subtitle>;

export const StyledSubtitleContainer = styled.div`
  align-items: center;
  display: flex;
  justify-content: center;
`;

function LastSeen({ contactId }: { readonly contactId: string }) {
  const contact = useConversationPropsById(contactId);
  return contact?.isTyping ? (
    <TypingAnimation />
  ) : (
    <Timestamp timestamp={contact?.activeAt} relativeFromNow isConversationListItem />
  );
}

/** Empty while nobody knows, and for those who are no longer there. */
function countMembers({
  isPublic,
  isKickedFromGroup,
  subscriberCount = 0,
  members,
}: ConversationHeaderTitleProps): string {
  const count = isPublic ? subscriberCount : members.length;
  return count > 0 && !isKickedFromGroup ? formatMemberCount(count) : '';
}

const Title = styled.div`
  background: none;
  border: 0;
  border-radius: 12px;
  color: inherit;
  font: inherit;
  line-height: 1.35;
  margin-block: 0;
  margin-inline: -2px auto;
  min-width: 0;
  padding: 4px 8px;
  text-align: start;
  transition: background-color var(--default-duration);

  &:is(button) {
    cursor: pointer;

    &:hover {
      background: var(--color-icon-btn-hover);
    }
  }

  b {
    display: block;
    font-size: 17px;
    font-weight: 600;
    ${oneLine}
  }
`;

/** It keeps its height when it is empty, so that the name stays where it is. */
const Subtitle = styled.span`
  color: var(--color-text-subtle);
  display: block;
  font-size: 12px;
  line-height: 21px;
  min-height: 21px;
  ${oneLine}

  time {
    font-size: inherit;
  }
`;
