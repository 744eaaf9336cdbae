/** Conversations and messages as screens get them, for tests and fixtures: name only what matters. */
import type { ConversationModelProps } from '../../src/state/conversation-props';
import type { MessageModelProps, PropsForMessage } from '../../src/state/message-props';

/** A contact whom we know, unless it says that it is a group. */
export function makeConversation(
  props: Partial<ConversationModelProps> & { readonly id: string },
): ConversationModelProps {
  const isPrivate = props.type !== 'group';
  return {
    type: 'private',
    activeAt: 1_700_000_000_000,
    isVynHolder: false,
    ...(isPrivate ? { isPrivate, isApproved: true, didApproveMe: true } : { isGroup: true }),
    ...props,
  };
}

/** A text that we received, and further records of a notice. */
export function makeMessage(
  message: Partial<PropsForMessage> & { readonly id: string; readonly convoId: string },
  notice: Omit<MessageModelProps, 'propsForMessage'> = {},
): MessageModelProps {
  return {
    propsForMessage: {
      direction: 'incoming',
      timestamp: 1_700_000_000_000,
      sender: message.convoId,
      text: 'Hello',
      ...message,
    },
    ...notice,
  };
}
