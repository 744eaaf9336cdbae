/** One reaction in the list of them. Ours can be taken back. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { sendMessageReaction } from '../../../messaging/conversations/reactions';
import { useConversationPropsById, useConversationVynHolder, useIsMe } from '../../../state/hooks';
import { updateReactListModal, updateUserDetailsModal } from '../../../state/modals';
import { MivraIcon } from '../../icons';
import { Avatar, AvatarSize } from '../../kit/Avatar';
import { ContactName } from '../../kit/ContactName';
import { oneLine } from '../../kit/Text';

interface Props {
  readonly messageId: string;
  readonly emoji: string;
  readonly sender: string;
}

export function ReactionSenderItem({ messageId, emoji, sender }: Props) {
  const dispatch = useDispatch();
  const contact = useConversationPropsById(sender);
  const isVynHolder = useConversationVynHolder(sender);
  const isMe = useIsMe(sender);
  function showDetails() {
    dispatch(updateReactListModal(null));
    dispatch(
      updateUserDetailsModal({
        conversationId: sender,
        userName: contact?.name || contact?.profileName || sender,
        authorAvatarPath: contact?.avatarPath ?? null,
      }),
    );
  }
  return (
    <Row>
      <Avatar
        size={AvatarSize.S}
        pubkey={sender}
        isVynHolder={isVynHolder}
        onAvatarClick={showDetails}
      />
      <span className="name">{isMe ? <b>{i18n('you')}</b> : <ContactName pubkey={sender} />}</span>
      {isMe && (
        <button type="button" onClick={() => sendMessageReaction(messageId, emoji)}>
          <MivraIcon iconType="delete" />
          {i18n('remove')}
        </button>
      )}
      <span className="emoji">{emoji}</span>
    </Row>
  );
}

const Row = styled.li`
  align-items: center;
  display: flex;
  gap: 14px;
  min-height: 52px;

  > .name {
    flex: 1;
    ${oneLine}
  }
  > .emoji {
    font-size: 20px;
  }
  > button:not(:first-child) {
    align-items: center;
    background: none;
    border: 0;
    border-radius: 10px;
    color: var(--red-word);
    cursor: pointer;
    display: flex;
    gap: 6px;
    height: 36px;
    padding: 0 10px;

    &:hover {
      background: var(--color-confirm-modal-hover-bg);
    }
  }
`;
