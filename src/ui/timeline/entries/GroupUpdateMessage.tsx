/** A group got another name or other members. */
import { joinNames } from '../../../core/text-direction';
import { useConversationsUsernameWithQuoteOrFullPubkey, useIsMe } from '../../../state/hooks';
import type { GroupUpdateChange, PropsForGroupUpdateMessage } from '../../../state/message-props';
import { ReadableMessage } from '../ReadableMessage';
import { NotificationBubble } from './NotificationBubble';

export function GroupUpdateMessage(props: PropsForGroupUpdateMessage) {
  const { change, messageId, receivedAt, isUnread } = props;
  const text = useChangeText(change);
  return (
    <ReadableMessage messageId={messageId} receivedAt={receivedAt} isUnread={isUnread}>
      <NotificationBubble notificationText={text} />
    </ReadableMessage>
  );
}

function useChangeText(change: GroupUpdateChange): string {
  const ids = membersOf(change);
  const names = joinNames(useConversationsUsernameWithQuoteOrFullPubkey(ids));
  const isOne = ids.length === 1;
  const isFirstMe = useIsMe(ids[0]);
  // Older records may say "you" in place of our id.
  const isOnlyMe = isOne && (isFirstMe || ids[0]?.toLowerCase() === 'you');
  switch (change.type) {
    case 'name':
      return i18n('titleIsNow', change.newName);
    case 'add':
      return i18n(isOne ? 'joinedTheGroup' : 'multipleJoinedTheGroup', names);
    case 'left':
      return isOnlyMe
        ? i18n('youLeftTheGroup')
        : i18n(isOne ? 'leftTheGroup' : 'multipleLeftTheGroup', names);
    case 'kicked':
      return isOnlyMe
        ? i18n('youGotKickedFromGroup')
        : i18n(isOne ? 'kickedFromTheGroup' : 'multipleKickedFromTheGroup', names);
    case 'general':
      return i18n('updatedTheGroup');
  }
}

function membersOf(change: GroupUpdateChange): readonly string[] {
  switch (change.type) {
    case 'add':
      return change.added;
    case 'left':
      return change.left;
    case 'kicked':
      return change.kicked;
    default:
      return [];
  }
}
