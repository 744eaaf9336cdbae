/** Who speaks: stands in the first bubble of a series, in groups. */
import type { CSSProperties } from 'react';
import { styled } from 'styled-components';
import { PubKey } from '../../../core/pubkey';
import type { MessageRow } from '../../../state/timeline';
import { avatarPlaceholderColors, useHash } from '../../kit/AvatarPlaceHolder';
import { ContactName } from '../../kit/ContactName';

export function MessageAuthorText({ message }: { readonly message: MessageRow }) {
  const { sender, authorName, authorProfileName, isPublic } = message;
  const hash = useHash(sender) ?? 0;
  const color = avatarPlaceholderColors[hash % avatarPlaceholderColors.length]?.bgColor;
  return (
    <Line style={{ '--author-color': color } as CSSProperties}>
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
