/**
 * What a component reads of one conversation, or of several, by id. It is drawn again only when that very value changes.
 */
import { shallowEqual, useSelector } from 'react-redux';
import { PubKey } from '../core/pubkey';
import { type ConversationModelProps, getGivenName } from './conversation-props';
import {
  getConversationLookup,
  getConversations,
  getSelectedConversationKey,
  type WithConversations,
} from './conversations';
import { getFocusedSettingsSection, type WithSection } from './section';
import { getOurNumber, type WithUser } from './user';
import { useHasFocus } from './view-hooks';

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
export const useConversationVynHolder = (id: Id) =>
  useConversation(id, conversation => conversation?.isVynHolder);
export const useIsPrivate = (id: Id) =>
  useConversation(id, conversation => Boolean(conversation?.isPrivate));
export const useIsPublic = (id: Id) =>
  useConversation(id, conversation => Boolean(conversation?.isPublic));
export const useIsClosedGroup = (id: Id) =>
  useConversation(id, conversation => Boolean(conversation?.isGroup && !conversation.isPublic));

/** The conversation whose newest messages are in view. What comes there is read a moment later: a count would only blink. */
export function useConversationBeingRead(): Id {
  const openId = useSelector((state: WithConversations & WithSection) =>
    getConversations(state).showScrollButton || getFocusedSettingsSection(state)
      ? undefined
      : getSelectedConversationKey(state),
  );
  return useHasFocus() ? openId : undefined;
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
