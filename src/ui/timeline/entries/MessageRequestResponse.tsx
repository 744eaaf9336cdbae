/** Somebody accepted to talk: the contact, or we. */
import { useConversationUsername, useIsMe } from '../../../state/hooks';
import type { PropsForMessageRequestResponse } from '../../../state/message-props';
import { ReadableMessage } from '../ReadableMessage';
import { NotificationBubble } from './NotificationBubble';

export function MessageRequestResponse(props: PropsForMessageRequestResponse) {
  const { source, conversationId, messageId, receivedAt, isUnread } = props;
  const isFromUs = useIsMe(source);
  const name = useConversationUsername(conversationId);
  return (
    <ReadableMessage messageId={messageId} receivedAt={receivedAt} isUnread={isUnread}>
      <NotificationBubble
        notificationText={isFromUs ? describeOurs(name) : i18n('messageRequestAccepted')}
      />
    </ReadableMessage>
  );
}

const describeOurs = (name: string | undefined) =>
  name ? i18n('messageRequestAcceptedOurs', name) : i18n('messageRequestAcceptedOursNoName');
