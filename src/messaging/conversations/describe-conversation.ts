/** The plain copy of a conversation that screens draw. */
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import type { ConversationModelProps } from '../../state/conversation-props';
import { compact } from './compact';
import type { ConversationModel } from './conversation';

export function getConversationModelProps(conversation: ConversationModel): ConversationModelProps {
  const { attributes } = conversation;
  const { lastMessage, lastMessageStatus, triggerNotificationsFor } = attributes;
  const isPrivate = conversation.isPrivate();
  const isSecretGroup = conversation.isClosedGroup();
  return {
    id: conversation.id,
    type: isPrivate ? 'private' : 'group',
    activeAt: attributes.active_at,
    isVynHolder: conversation.vynHolder(),
    ...compact({
      isPrivate,
      isGroup: !isPrivate,
      isPublic: conversation.isPublic(),
      isMe: conversation.isMe(),
      weAreAdmin: conversation.isAdmin(getOurPubKeyStrFromCache()),
      isTyping: conversation.isTyping(),
      avatarPath: conversation.getAvatarPath(),
      name: conversation.getName(),
      profileName: conversation.getProfileName(),
      unreadCount: attributes.unreadCount,
      mentionedUs: Boolean(attributes.mentionedUs),
      isBlocked: conversation.isBlocked(),
      hasNickname: Boolean(attributes.nickname),
      walletAddress: attributes.walletAddress,
      isKickedFromGroup: Boolean(attributes.isKickedFromGroup),
      left: Boolean(attributes.left),
      isPinned: conversation.isPinned(),
      didApproveMe: conversation.didApproveMe(),
      isApproved: conversation.isApproved(),
      subscriberCount: attributes.subscriberCount,
      groupAdmins: withoutRepeats(attributes.groupAdmins),
      members: isSecretGroup ? withoutRepeats(attributes.members) : [],
      zombies: isSecretGroup ? withoutRepeats(attributes.zombies) : [],
      expireTimer: attributes.expireTimer,
      currentNotificationSetting:
        triggerNotificationsFor === 'all' ? undefined : triggerNotificationsFor,
      lastMessage: lastMessage ? { status: lastMessageStatus, text: lastMessage } : undefined,
    }),
  };
}

const withoutRepeats = (ids: string[]): string[] => [...new Set(ids)];
