/** Somebody from a group: their picture, name and id. Enter begins a chat with them. */
import { styled } from 'styled-components';
import { openChatOf } from '../../messaging/actions/start-chat';
import { useConversationVynHolder } from '../../state/hooks';
import type { Closable, UserDetailsParameters } from '../../state/modals';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';
import { CopyableId } from './CopyableId';

export function UserDetailsDialog({
  conversationId: id,
  userName,
  onClose,
}: UserDetailsParameters & Closable) {
  const isVynHolder = useConversationVynHolder(id);
  useEnter(async () => {
    await openChatOf(id);
    onClose();
  });
  return (
    <MivraWrapperModal
      showHeader={false}
      aria-label={userName}
      onClose={onClose}
      okButton={{ onClickOkHandler: onClose }}
    >
      <Person>
        <Avatar size={AvatarSize.HUGE} pubkey={id} isVynHolder={isVynHolder} />
        <h3 dir="auto">{userName}</h3>
        <small>Mivra Id</small>
        <CopyableId id={id} />
      </Person>
    </MivraWrapperModal>
  );
}

const Person = styled.div`
  align-items: center;
  display: flex;
  flex-direction: column;

  h3 {
    margin: 12px 0 4px;
    overflow-wrap: anywhere;
    text-align: center;
  }
  small {
    color: var(--color-text-subtle);
    font-size: 13px;
  }

  /* The picture leaves room for the id. */
  @container (height < 680px) {
    > :first-child {
      zoom: 0.4;
    }
  }
`;
