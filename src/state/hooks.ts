/**
 * What a component reads of one conversation, or of several, by id. It is drawn again only when that very value changes.
 */
import { shallowEqual, useSelector } from 'react-redux';
import { PubKey } from '../core/pubkey';
import type { ConversationNotificationSetting } from '../data/conversation-record';
import { type ConversationModelProps, hasValidIncomingRequestValues } from './conversation-props';
import { getConversationLookup, type WithConversations } from './conversations';
import { getOurNumber, type WithUser } from './user';

type Id = string | undefined;

function useConversation<Value>(
  id: Id,
  read: (conversation: ConversationModelProps | undefined) => Value,
): Value {
  return useSelector((state: WithConversations) =>
    read(id ? getConversationLookup(state)[id] : undefined),
  );
}

export const useConversationPropsById = (id: Id) =>
  useConversation(id, conversation => conversation ?? null);

export const useAvatarPath = (id: Id) =>
  useConversation(id, conversation => conversation?.avatarPath ?? null);
export const useOurAvatarPath = () => useAvatarPath(useSelector(getOurNumber));

const givenNameOf = (conversation: ConversationModelProps | undefined) =>
  conversation?.profileName || conversation?.name;

export const useConversationUsername = (id: Id) =>
  useConversation(id, conversation => givenNameOf(conversation) || id);
export const useOurConversationUsername = () => useConversationUsername(useSelector(getOurNumber));
export const useConversationUsernameOrShorten = (id: Id) =>
  useConversation(id, conversation => givenNameOf(conversation) || (id && PubKey.shorten(id)));
/** What a contact calls themselves. */
export const useConversationRealName = (id: Id) =>
  useConversation(id, conversation => (conversation?.isPrivate ? conversation.name : undefined));

export const useConversationVynHolder = (id: Id) =>
  useConversation(id, conversation => conversation?.isVynHolder);
export const useConversationTorviaAddress = (id: Id) =>
  useConversation(id, conversation => conversation?.walletAddress);

type Flag =
  | 'isPrivate'
  | 'isPublic'
  | 'isBlocked'
  | 'hasNickname'
  | 'isKickedFromGroup'
  | 'weAreAdmin'
  | 'isPinned'
  | 'isApproved'
  | 'left';

const useFlag = (id: Id, flag: Flag) =>
  useConversation(id, conversation => Boolean(conversation?.[flag]));

export const useIsPrivate = (id: Id) => useFlag(id, 'isPrivate');
export const useIsPublic = (id: Id) => useFlag(id, 'isPublic');
export const useIsBlocked = (id: Id) => useFlag(id, 'isBlocked');
export const useHasNickname = (id: Id) => useFlag(id, 'hasNickname');
export const useIsKickedFromGroup = (id: Id) => useFlag(id, 'isKickedFromGroup');
export const useWeAreAdmin = (id: Id) => useFlag(id, 'weAreAdmin');
export const useIsPinned = (id: Id) => useFlag(id, 'isPinned');
export const useIsApproved = (id: Id) => useFlag(id, 'isApproved');
export const useIsLeft = (id: Id) => useFlag(id, 'left');

const isClosedGroup = (
  conversation: ConversationModelProps | undefined,
): conversation is ConversationModelProps =>
  Boolean(conversation?.isGroup && !conversation.isPublic);

export const useIsClosedGroup = (id: Id) => useConversation(id, isClosedGroup);
/** Seconds. */
export const useExpireTimer = (id: Id) =>
  useConversation(id, conversation => conversation?.expireTimer);
export const useNotificationSetting = (id: Id): ConversationNotificationSetting =>
  useConversation(id, conversation => conversation?.currentNotificationSetting ?? 'all');
/** A stranger's first message waits for an answer there. */
export const useIsRequest = (id: Id) =>
  useConversation(id, conversation =>
    Boolean(conversation && hasValidIncomingRequestValues(conversation)),
  );

export const useIsMe = (id: Id) => useSelector((state: WithUser) => id === getOurNumber(state));

/** Quotes write "you" for us. */
export const useConversationsUsernameWithQuoteOrFullPubkey = (ids: readonly string[]): string[] =>
  useSelector(
    (state: WithConversations & WithUser) =>
      ids.map(id =>
        id === getOurNumber(state) || id.toLowerCase() === 'you'
          ? i18n('you')
          : givenNameOf(getConversationLookup(state)[id]) || id,
      ),
    shallowEqual,
  );

/** The two members who stand for a secret group: we are one only when there is nobody else. */
export const useMembersAvatars = (groupId: Id): string[] | undefined =>
  useSelector((state: WithConversations & WithUser) => {
    const lookup = getConversationLookup(state);
    const group = groupId ? lookup[groupId] : undefined;
    if (!isClosedGroup(group)) {
      return undefined;
    }
    const ourId = getOurNumber(state);
    const members = group.members?.toSorted() ?? [];
    const shown = [...members.filter(id => id !== ourId), ...members.filter(id => id === ourId)]
      .slice(0, 2)
      .filter(id => lookup[id]);
    return shown.length > 0 ? shown : undefined;
  }, shallowEqual);
