/** The sender's picture beside the last bubble of a series, in groups. The other bubbles keep its place free. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { useConversationVynHolder } from '../../../state/hooks';
import { updateUserDetailsModal } from '../../../state/modals';
import type { StoreState } from '../../../state/store';
import { getMessageAvatarProps } from '../../../state/timeline';
import { Avatar, AvatarSize, CrownIcon } from '../../kit/Avatar';

export function MessageAvatar({ messageId }: { readonly messageId: string }) {
  const message = useSelector((state: StoreState) => getMessageAvatarProps(state, messageId));
  if (message?.conversationType !== 'group' || message.direction === 'outgoing') {
    return null;
  }
  return <Place>{message.lastMessageOfSeries && <SenderAvatar {...message} />}</Place>;
}

type Props = NonNullable<ReturnType<typeof getMessageAvatarProps>>;

function SenderAvatar(message: Props) {
  const { sender, authorAvatarPath, authorName, authorProfileName, isPublic, isSenderAdmin } =
    message;
  const isVynHolder = useConversationVynHolder(sender);
  const userName = authorName || authorProfileName || sender;
  const showDetails = () =>
    globalThis.inboxStore?.dispatch(
      updateUserDetailsModal({ conversationId: sender, userName, authorAvatarPath }),
    );
  return (
    <>
      <Avatar
        size={AvatarSize.M}
        pubkey={sender}
        forcedName={userName}
        isVynHolder={isVynHolder}
        onAvatarClick={isPublic ? undefined : showDetails}
      />
      {isSenderAdmin && <CrownIcon />}
    </>
  );
}

const Place = styled.div`
  align-self: flex-end;
  flex: none;
  position: relative;
  width: 48px;
`;
