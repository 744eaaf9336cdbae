/**
 * What a component reads of one conversation, or of several, by id. It is drawn again only when that very value changes.
 */
import { shallowEqual, useSelector } from 'react-redux';
import { PubKey } from '../core/pubkey';
import type { ConversationNotificationSetting } from '../data/conversation-record';
import {
  type ConversationModelProps,
  getGivenName,
  hasValidIncomingRequestValues,
  isClosedGroup,
} from './conversation-props';
import {
  getConversationLookup,
  getSelectedConversationKey,
  type WithConversations,
} from './conversations';
import { getFocusedSettingsSection, type WithSection } from './section';
import { isReadingAlong } from './timeline';
import { getOurNumber, type WithUser } from './user';
import { useAppIsFocused } from './view-hooks';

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

export const useConversationUsername = (id: Id) =>
  useConversation(id, conversation => getGivenName(conversation) || id);
export const useConversationUsernameOrShorten = (id: Id) =>
  useConversation(id, conversation => getGivenName(conversation) || (id && PubKey.shorten(id)));
/** What a contact calls themselves. */
export const useConversationRealName = (id: Id) =>
  useConversation(id, conversation => (conversation?.isPrivate ? conversation.name : undefined));
export const useConversationVynHolder = (id: Id) =>
  useConversation(id, conversation => conversation?.isVynHolder);
export const useConversationTorviaAddress = (id: Id) =>
  useConversation(id, conversation => conversation?.walletAddress);

export const useOurAvatarPath = () => useAvatarPath(useSelector(getOurNumber));
export const useOurConversationUsername = () => useConversationUsername(useSelector(getOurNumber));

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

/** The conversation in which nothing was missed. What comes there is read a moment later: a count would only blink. */
export function useConversationBeingRead(): Id {
  const openId = useSelector((state: WithConversations & WithSection) =>
    isReadingAlong(state) && !getFocusedSettingsSection(state)
      ? getSelectedConversationKey(state)
      : undefined,
  );
  return useAppIsFocused() ? openId : undefined;
}

/** Those whose name holds the text, in any case. */
export const useNamed = (ids: readonly string[], text: string): readonly string[] =>
  useSelector((state: WithConversations) => {
    const sought = text.toLowerCase();
    const isNamed = (id: string) =>
      getGivenName(getConversationLookup(state)[id])?.toLowerCase().includes(sought);
    return sought ? ids.filter(isNamed) : ids;
  }, shallowEqual);

export const useIsMe = (id: Id) => useSelector((state: WithUser) => id === getOurNumber(state));

/** Quotes write "you" for us. */
export const useConversationsUsernameWithQuoteOrFullPubkey = (ids: readonly string[]): string[] =>
  useSelector(
    (state: WithConversations & WithUser) =>
      ids.map(id =>
        id === getOurNumber(state) || id.toLowerCase() === 'you'
          ? i18n('you')
          : getGivenName(getConversationLookup(state)[id]) || id,
      ),
    shallowEqual,
  );

/** The two members who stand for a secret group: we are one only when there are not two others. */
export const useMembersAvatars = (groupId: Id): string[] | undefined =>
  useSelector((state: WithConversations & WithUser) => {
    const lookup = getConversationLookup(state);
    const group = groupId ? lookup[groupId] : undefined;
    if (!isClosedGroup(group)) {
      return undefined;
    }
    const ourId = getOurNumber(state);
    const members = group?.members?.toSorted() ?? [];
    const shown = [...members.filter(id => id !== ourId), ...members.filter(id => id === ourId)]
      .slice(0, 2)
      .filter(id => lookup[id]);
    return shown.length > 0 ? shown : undefined;
  }, shallowEqual);
