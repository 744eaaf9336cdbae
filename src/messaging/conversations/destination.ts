/** Where the messages of a conversation go. */
import type { ConversationModel } from './conversation';
import type { Destination } from './surroundings';

/** Fails for a conversation that can only be read. */
export function getDestination(conversation: ConversationModel): Destination {
  return { to: getKind(conversation), conversationId: conversation.id };
}

function getKind(conversation: ConversationModel): Destination['to'] {
  if (conversation.isPublic()) {
    if (!conversation.isOpenGroupV2()) {
      throw new Error('Only opengroupv2 are supported now');
    }
    return 'room';
  }
  if (conversation.isPrivate()) {
    return conversation.isMe() ? 'ourDevices' : 'contact';
  }
  if (conversation.isMediumGroup()) {
    return 'group';
  }
  if (conversation.isClosedGroup()) {
    throw new Error('Legacy group are not supported anymore. You need to recreate this group.');
  }
  throw new TypeError(`Invalid conversation type: '${conversation.get('type')}'`);
}
