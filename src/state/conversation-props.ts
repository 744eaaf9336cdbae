/** What screens know of a conversation: a plain copy of its model, and the questions that the copy answers alone. */
import type {
  ConversationNotificationSetting,
  ConversationType,
  LastMessageStatus,
} from '../data/conversation-record';

/** The optional fields are absent where they would be false, 0 or empty. */
export interface ConversationModelProps {
  readonly id: string;
  readonly type: ConversationType;
  /** When something last happened here, in milliseconds; 0 for never. */
  readonly activeAt: number;
  /** The contact holds a name of the name service. */
  readonly isVynHolder: boolean;

  readonly isPrivate?: boolean;
  /** A secret group or a room. */
  readonly isGroup?: boolean;
  /** A room on a social-group server. */
  readonly isPublic?: boolean;
  /** Our notes to ourselves. */
  readonly isMe?: boolean;

  /** For a contact with a nickname: the name that they gave themselves. */
  readonly name?: string;
  /** For contacts only: the nickname, else the name of their profile. */
  readonly profileName?: string;
  readonly hasNickname?: boolean;
  readonly avatarPath?: string;
  readonly walletAddress?: string;

  readonly isTyping?: boolean;
  readonly unreadCount?: number;
  readonly mentionedUs?: boolean;
  readonly lastMessage?: LastMessageProps;

  readonly isBlocked?: boolean;
  readonly isPinned?: boolean;
  /** We accepted the conversation. */
  readonly isApproved?: boolean;
  /** The contact accepted us. */
  readonly didApproveMe?: boolean;
  /** Seconds. */
  readonly expireTimer?: number;
  readonly currentNotificationSetting?: ConversationNotificationSetting;

  readonly left?: boolean;
  readonly isKickedFromGroup?: boolean;
  readonly weAreAdmin?: boolean;
  readonly groupAdmins?: string[];
  /** Of a secret group; a room has a count only. */
  readonly members?: string[];
  /** Members who left but whom no admin has removed yet. */
  readonly zombies?: string[];
  readonly subscriberCount?: number;
}

export interface LastMessageProps {
  readonly status?: LastMessageStatus | null;
  readonly text: string;
}

/** What the user calls a conversation, if it has a name. */
export const getGivenName = (conversation: ConversationModelProps | undefined) =>
  conversation?.profileName || conversation?.name;

/** Its id if it has no name. */
export const getUsername = (conversation: ConversationModelProps): string =>
  getGivenName(conversation) || conversation.id;

export const isClosedGroup = (conversation: ConversationModelProps | undefined): boolean =>
  Boolean(conversation?.isGroup && !conversation.isPublic);

export const describeNotificationSetting = (
  setting: ConversationNotificationSetting = 'all',
): string => i18n(`notificationForConvo_${setting}`);

/** As in "12 members". */
export const formatMemberCount = (count: number): string =>
  count === 1 ? i18n('oneMember') : i18n('members', String(count));

/** We are neither out of the group nor have we blocked the conversation. */
export const canWriteIn = ({
  isBlocked,
  isKickedFromGroup,
  left,
}: Pick<ConversationModelProps, 'isBlocked' | 'isKickedFromGroup' | 'left'>): boolean =>
  !(isBlocked || isKickedFromGroup || left);

type RequestProps = Pick<ConversationModelProps, 'isMe' | 'isApproved' | 'isPrivate' | 'isBlocked'>;

/** A stranger wrote to us, and we have not answered. */
export function hasValidIncomingRequestValues({
  isMe,
  isApproved,
  isPrivate,
  isBlocked,
}: RequestProps): boolean {
  return Boolean(!isMe && !isApproved && isPrivate && !isBlocked);
}

/** We wrote to a stranger who has not answered. */
export function hasValidOutgoingRequestValues({
  isMe,
  isApproved,
  isPrivate,
  isBlocked,
  didApproveMe,
}: RequestProps & Pick<ConversationModelProps, 'didApproveMe'>): boolean {
  return Boolean(!isMe && isApproved && isPrivate && !isBlocked && !didApproveMe);
}
