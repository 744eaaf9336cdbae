/** Shows "@" and an account id as the name that belongs to it. */
import { Fragment } from 'react';
import { PubKey } from '../../../core/pubkey';
import { useConversationPropsById, useIsMe } from '../../../state/hooks';
import { renderTextDefault, type TextRenderer } from './text-renderer';

const MENTION = /@(c7[\da-fA-F]{64}|[\da-fA-F]{64})/;

interface Props {
  readonly text: string;
  /** For the text between the mentions. */
  readonly renderOther?: TextRenderer;
  readonly isGroup?: boolean;
}

export function AddMentions({ text, renderOther = renderTextDefault, isGroup }: Props) {
  // A group in the pattern puts what it matched between the other pieces.
  return text.split(MENTION).map((piece, index) => {
    const isMention = index % 2 === 1;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other
      <Fragment key={index}>
        {isMention ? (
          <Mention id={piece} />
        ) : (
          piece && renderOther({ text: piece, key: index, isGroup })
        )}
      </Fragment>
    );
  });
}

/** The name decides on no direction but its own: the text around it may run the other way. */
function Mention({ id }: { readonly id: string }) {
  const conversation = useConversationPropsById(id);
  const isMe = useIsMe(id);
  if (!conversation?.isPrivate) {
    return <bdi className="mention-profile-name">{PubKey.shorten(id)}</bdi>;
  }
  return isMe ? (
    <bdi className="mention-profile-name mention-profile-name-us">@{i18n('you')}</bdi>
  ) : (
    <bdi className="mention-profile-name">@{conversation.profileName || PubKey.shorten(id)}</bdi>
  );
}
