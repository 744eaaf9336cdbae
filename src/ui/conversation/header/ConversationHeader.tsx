/** Names the open conversation, tells what there is to know about it, and opens its menu. */
import type { MouseEvent } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { callRecipient } from '../../../messaging/actions/start-call';
import { ExpirationTimerOptions } from '../../../messaging/conversations/timer-choices';
import { getCanCall } from '../../../state/calls';
import { getSelectedConversation } from '../../../state/conversation-list';
import type { ConversationModelProps } from '../../../state/conversation-props';
import { closeShareContact, openRightPanel } from '../../../state/conversations';
import { MivraIcon, MivraIconButton } from '../../icons';
import { Avatar, AvatarSize } from '../../kit/Avatar';
import { showContextMenu } from '../../kit/ContextMenu';
import { isMirrored } from '../../kit/reading-direction';
import { ConversationHeaderMenu } from '../../left-pane/ConversationMenus';
import { ConversationHeaderTitle } from './ConversationHeaderTitle';

const MENU_ID = 'conversation-header';

export function ConversationHeaderWithDetails() {
  const dispatch = useDispatch();
  const conversation = useSelector(getSelectedConversation);
  if (!conversation) {
    return null;
  }
  function openDetails() {
    dispatch(closeShareContact());
    dispatch(openRightPanel());
  }
  const { id, isVynHolder, isPrivate, isMe, isBlocked, didApproveMe, isKickedFromGroup } =
    conversation;
  return (
    <Header>
      <Avatar
        // It shows its last picture until the next one is decrypted: that must not be of somebody else.
        key={id}
        size={AvatarSize.L}
        pubkey={id}
        isVynHolder={isVynHolder}
        onAvatarClick={openDetails}
      />
      <ConversationHeaderTitle onClick={openDetails} />
      {!isKickedFromGroup && <ExpirationLength {...conversation} />}
      {isPrivate && didApproveMe && !isMe && !isBlocked && <CallButton contactId={id} />}
      {(!isPrivate || didApproveMe) && (
        <HeaderButton>
          <MivraIconButton
            iconType="ellipses"
            iconSize={24}
            aria-label={i18n('options')}
            onClick={openMenu}
          />
          <ConversationHeaderMenu triggerId={MENU_ID} />
        </HeaderButton>
      )}
    </Header>
  );
}

function CallButton({ contactId }: { readonly contactId: string }) {
  const canCall = useSelector(getCanCall);
  return (
    <HeaderButton>
      <MivraIconButton
        iconType="call"
        iconSize={24}
        aria-label={i18n('call')}
        // The second half of a double click would be refused: there is a call.
        onClick={({ detail }) => detail < 2 && callRecipient(contactId, canCall)}
      />
    </HeaderButton>
  );
}

function ExpirationLength({ expireTimer }: Pick<ConversationModelProps, 'expireTimer'>) {
  return (
    Boolean(expireTimer) && (
      <Timer>
        <MivraIcon iconType="stopwatch" iconSize={16} />
        {ExpirationTimerOptions.getName(expireTimer)}
      </Timer>
    )
  );
}

/** Always in the same place: under the button, and clear of the window's edge. */
function openMenu(event: MouseEvent<HTMLElement>): void {
  const { right, bottom } = event.currentTarget.getBoundingClientRect();
  showContextMenu(MENU_ID, event, { x: isMirrored() ? right : right - 284, y: bottom + 8 });
}

const Header = styled.header`
  align-items: center;
  display: flex;
  flex: none;
  gap: 8px;
  height: 80px;
  padding-block: 0;
  padding-inline: 20px 16px;
`;

const HeaderButton = styled.span`
  > button {
    border-radius: 12px;
    height: 44px;
    width: 44px;
  }
`;

const Timer = styled.span`
  align-items: center;
  background: var(--color-action-btn-bg);
  border-radius: 16px;
  color: var(--color-action-btn-txt);
  display: flex;
  flex: none;
  font-size: 12px;
  gap: 6px;
  height: 32px;
  padding: 0 12px;
`;
