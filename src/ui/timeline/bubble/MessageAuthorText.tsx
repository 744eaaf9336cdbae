/** Who speaks: stands in the first bubble of a series, in groups. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { PubKey } from '../../../core/pubkey';
import { isGroupConversation, isPublicGroupConversation } from '../../../state/conversation-list';
import type { StoreState } from '../../../state/store';
import { getMessageAuthorProps } from '../../../state/timeline';
import { avatarPlaceholderColors, useHash } from '../../kit/AvatarPlaceHolder';
import { ContactName } from '../../kit/ContactName';

export function MessageAuthorText({ messageId }: { readonly messageId: string }) {
  const message = useSelector((state: StoreState) => getMessageAuthorProps(state, messageId));
  const isGroup = useSelector(isGroupConversation);
  return isGroup && message?.direction === 'incoming' && message.firstMessageOfSeries ? (
    <Author {...message} />
  ) : null;
}

interface Props {
  readonly sender: string;
  readonly authorName: string | null;
  readonly authorProfileName: string;
}

function Author({ sender, authorName, authorProfileName }: Props) {
  const isPublic = useSelector(isPublicGroupConversation);
  const hash = useHash(sender) ?? 0;
  const color = avatarPlaceholderColors[hash % avatarPlaceholderColors.length]?.bgColor;
  return (
    <Line style={{ '--author-color': color } as React.CSSProperties}>
      <ContactName
        pubkey={PubKey.shorten(sender)}
        name={authorName}
        profileName={authorProfileName}
        shouldShowPubkey={isPublic}
      />
    </Line>
  );
}

const Line = styled.div`
  /* The colours of the placeholders are made for areas. */
  color: color-mix(in oklab, var(--author-color) 62%, #fff);
  font-size: 13px;
  font-weight: 600;
  line-height: 1.3;
  margin-bottom: 2px;
  overflow-wrap: anywhere;
  text-transform: capitalize;

  :root[data-theme='light'] & {
    color: color-mix(in oklab, var(--author-color) 55%, #000);
  }
`;
