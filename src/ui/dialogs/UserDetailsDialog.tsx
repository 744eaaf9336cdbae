/** Somebody from a group: their picture, name and id. Enter begins a chat with them. */
import { styled } from 'styled-components';
import { copyBodyToClipboard } from '../../messaging/actions/copy-text';
import { openChatOf } from '../../messaging/actions/start-chat';
import { useConversationVynHolder } from '../../state/hooks';
import type { Closable, UserDetailsParameters } from '../../state/modals';
import { MivraIconButton } from '../icons';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';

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
      onClose={onClose}
      okButton={{ onClickOkHandler: onClose }}
    >
      <Person>
        <Avatar size={AvatarSize.HUGE} pubkey={id} isVynHolder={isVynHolder} />
        <h3 dir="auto">{userName}</h3>
        <small>Mivra Id</small>
        <div>
          <code>{id}</code>
          <MivraIconButton
            iconType="copy"
            iconSize={20}
            aria-label={i18n('editMenuCopy')}
            onClick={() => copyBodyToClipboard(id)}
          />
        </div>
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
  > div:last-child {
    align-items: center;
    background: var(--color-input-background);
    border-radius: 14px;
    display: flex;
    gap: 12px;
    margin-top: 6px;
    max-width: 420px;
    padding: 12px 16px;
  }
  code {
    font: 14px / 1.6 var(--font-mono), monospace;
    overflow-wrap: anywhere;
  }
`;
