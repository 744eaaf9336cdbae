/** The reactions under a bubble. */
import { useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { sendMessageReaction } from '../../../messaging/conversations/reactions';
import { getConversationLookup } from '../../../state/conversations';
import { useMessageReactsPropsById } from '../../../state/hooks';
import { updateReactListModal } from '../../../state/modals';
import type { StoreState } from '../../../state/store';
import { MivraIconButton } from '../../icons';
import { Reaction } from './Reaction';

const MAX_SHOWN = 5;

interface Props {
  readonly messageId: string;
  readonly isIncoming: boolean;
}

export function MessageReactions({ messageId, isIncoming }: Props) {
  const message = useMessageReactsPropsById(messageId);
  const isAllowed = useSelector((state: StoreState) => hasReactions(state, message?.convoId));
  const [popupReaction, setPopupReaction] = useState('');
  const reacts = message?.sortedReacts ?? [];
  if (reacts.length === 0 || !isAllowed) {
    return null;
  }
  const isGroup = message?.conversationType === 'group';
  const showList = () => {
    setPopupReaction('');
    globalThis.inboxStore?.dispatch(updateReactListModal({ reaction: popupReaction, messageId }));
  };
  return (
    <Strip
      className={`${isIncoming ? 'incoming' : 'outgoing'} ${isGroup ? 'group' : ''}`}
      onMouseLeave={() => setPopupReaction('')}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget)) {
          setPopupReaction('');
        }
      }}
    >
      {reacts.slice(0, MAX_SHOWN).map(([emoji, details]) => (
        <Reaction
          key={emoji}
          emoji={emoji}
          details={details}
          isIncoming={isIncoming}
          onClick={() => sendMessageReaction(messageId, emoji)}
          isPopupOpen={emoji === popupReaction}
          onOpenPopup={() => setPopupReaction(emoji)}
          onPopupClick={isGroup ? showList : undefined}
        />
      ))}
      {reacts.length > MAX_SHOWN && (
        <MivraIconButton
          iconType="chevron"
          iconSize={20}
          iconRotation={isIncoming ? 270 : 90}
          aria-label={i18n('allReactions')}
          onClick={showList}
        />
      )}
    </Strip>
  );
}

/** Not in rooms, and with contacts only once we accepted them. */
function hasReactions(state: StoreState, conversationId: string | undefined): boolean {
  const conversation = conversationId && getConversationLookup(state)[conversationId];
  return Boolean(
    conversation && (conversation.isPrivate ? conversation.isApproved : !conversation.isPublic),
  );
}

const Strip = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 4px;
  /* Over the lower end of the bubble, which leaves them the room. */
  margin: -15px 20px 0;
  max-width: 375px;
  padding: 3px 0;
  position: relative;

  &.outgoing {
    flex-direction: row-reverse;
  }
  &.incoming.group {
    /* Past the sender's picture. */
    margin-left: 76px;
  }
`;
