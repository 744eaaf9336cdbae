/** The conversations as a whole: in order, counted, and the open one. */
import { weakMapMemoize } from '@reduxjs/toolkit';
import { toLanguageTag } from '../core/i18n';
import type { TranslationFunction } from '../core/page-globals';
import { Storage } from '../data/item-store';
import {
  type ConversationModelProps,
  canWriteIn,
  describeNotificationSetting,
  hasValidIncomingRequestValues,
  isClosedGroup,
} from './conversation-props';
import {
  type ConversationState,
  getConversationLookup,
  getConversations,
  getSelectedConversationKey,
  type WithConversations,
} from './conversations';
import { createSorter } from './sorter';
import { createStableSelector } from './stable';
import { stateSurroundings } from './surroundings';
import { getIntl, getOurNumber, type WithUser } from './user';

type Lookup = ConversationState['conversationLookup'];
type Comparator = (left: ConversationModelProps, right: ConversationModelProps) => number;

/**
 * Made in one pass over the sorted conversations, so both lists keep that order. Message requests
 * are in neither, and a blocked contact is only among the conversations.
 */
export interface LeftPaneLists {
  readonly conversations: ConversationModelProps[];
  /** Those we can call or write to without asking. */
  readonly contacts: ConversationModelProps[];
  /** Of the conversations that may notify us. */
  readonly unreadCount: number;
}

function _getConversationComparator(i18n: TranslationFunction): Comparator {
  // An empty name counts as none. A nameless group gets the translated word, because its id would
  // tell the user nothing, and a contact goes by its id.
  const titleOf = ({ name, type, id }: ConversationModelProps) =>
    (name || (type === 'group' ? i18n('unknown') : id)).toLowerCase();
  // It takes longer to make than all the rest, and few conversations are equally old.
  let collator: Intl.Collator | undefined;
  const compareTitles = (left: ConversationModelProps, right: ConversationModelProps) => {
    collator ??= new Intl.Collator(toLanguageTag(i18n.getLocale()));
    return collator.compare(titleOf(left), titleOf(right));
  };
  // Each comparison yields 0 on a tie, and || then moves on to the next: pinned first, then
  // newest, then title. If only the right one is pinned, 1 - 0 puts it first whatever the ages
  // are. Boolean and || 0 stand in for absent fields, which would otherwise give NaN.
  return (left, right) =>
    Number(Boolean(right.isPinned)) - Number(Boolean(left.isPinned)) ||
    (right.activeAt || 0) - (left.activeAt || 0) ||
    compareTitles(left, right);
}

/** A copy, made once for the object that it marks. */
const asBlocked = weakMapMemoize((conversation: ConversationModelProps) => ({
  ...conversation,
  isBlocked: true,
}));

/** A conversation shows once something happened in it, and a room once it was polled and has a name. */
const isListed = ({ isPublic, name, activeAt }: ConversationModelProps) =>
  Boolean(isPublic ? name && name !== 'Unknown group' : activeAt);

/** Tells which are on the block lists. Few are, so it looks for those. */
function markBlocked(
  sorted: readonly ConversationModelProps[],
  lookup: Lookup,
): ConversationModelProps[] {
  // The sorted array belongs to the selector that made it and is used again, so the marks go into
  // a copy.
  const marked = [...sorted];
  const { getBlockedNumbers, getBlockedGroups } = stateSurroundings.get().blocked;
  // The lists may name accounts or groups that have no conversation here; those are passed over,
  // as are conversations whose own props already say that they are blocked.
  for (const id of [...getBlockedNumbers(), ...getBlockedGroups()]) {
    const conversation = lookup[id];
    if (conversation && !conversation.isBlocked) {
      // Searches by identity, which works because the order holds the same objects as the lookup.
      // The place is -1 for a conversation that is not listed, and writing there would add a stray
      // property to the array.
      const place = sorted.indexOf(conversation);
      if (place >= 0) {
        // The memoized copy is the same object each time for the same conversation, so a new run
        // does not make a blocked one look changed.
        marked[place] = asBlocked(conversation);
      }
    }
  }
  return marked;
}

function _getLeftPaneLists(sorted: readonly ConversationModelProps[]): LeftPaneLists {
  const conversations: ConversationModelProps[] = [];
  const contacts: ConversationModelProps[] = [];
  let unreadCount = 0;
  for (const conversation of sorted) {
    // Groups skip this whole branch: they are neither requests nor contacts, and go straight to
    // the conversations.
    if (conversation.isPrivate) {
      if (!conversation.isApproved) {
        // A message request: it has a list of its own.
        continue;
      }
      if (!conversation.isBlocked) {
        contacts.push(conversation);
      }
    }
    conversations.push(conversation);
    // Comes after the continue above, so unread requests do not add to the total.
    unreadCount += countUnread(conversation);
  }
  return { conversations, contacts, unreadCount };
}

/**
 * Used for the total and for taking one conversation off again. Both must count alike, or the
 * difference would be wrong for muted conversations.
 */
const countUnread = ({ unreadCount = 0, currentNotificationSetting }: ConversationModelProps) =>
  currentNotificationSetting === 'disabled' ? 0 : unreadCount;

/**
 * Depends on the translation alone, so the comparator and the collator that it keeps can serve for
 * many sorts.
 */
const getConversationComparator = createStableSelector([getIntl], _getConversationComparator);

/**
 * Runs while the module loads, so isListed has to be defined above it. What isListed refuses is
 * missing from everything that is built on this order.
 */
const sortConversations = createSorter(isListed);

/**
 * The first step of a chain: this order, then the marks for blocked ones, then the lists and ids
 * for the screens.
 */
const getListedInOrder = createStableSelector(
  [getConversationLookup, getConversationComparator],
  (lookup, comparator) => sortConversations(Object.values(lookup), comparator),
);

export const getSortedConversations = createStableSelector(
  [getListedInOrder, getConversationLookup],
  markBlocked,
);

export const getLeftPaneLists = createStableSelector([getSortedConversations], _getLeftPaneLists);

export const getDirectContacts = createStableSelector(
  [getLeftPaneLists],
  ({ contacts }) => contacts,
);

/** Without those in the conversation that is being read. */
export function getUnreadMessageCount(state: WithConversations, readId: string | undefined) {
  const { conversations, unreadCount } = getLeftPaneLists(state);
  // With nothing unread there is no need to search. Otherwise, of a total of 51 with 20 in the
  // conversation being read, 31 remain. An id that is not among the conversations, such as that of
  // a request, takes nothing off.
  const read = unreadCount > 0 && conversations.find(({ id }) => id === readId);
  return read ? unreadCount - countUnread(read) : unreadCount;
}

/** For a list that each row reads its own conversation for: it stays the same until the order changes. */
export const getLeftPaneConversationIds = createStableSelector(
  [getLeftPaneLists],
  ({ conversations }) => idsOf(conversations),
);

/**
 * Starts from the sorted conversations, since the lists of the left pane have already dropped the
 * requests. The block marks are set by then, so a blocked stranger is not offered as a request.
 */
export const getConversationRequests = createStableSelector([getSortedConversations], sorted =>
  sorted.filter(hasValidIncomingRequestValues),
);
export const getUnreadConversationRequests = createStableSelector(
  [getConversationRequests],
  requests => requests.filter(({ unreadCount }) => unreadCount),
);

/**
 * Goes by mutual acceptance and keeps blocked contacts; the next selector is the same without
 * them.
 */
export const getPrivateAndBlockedContactsPubkeys = createStableSelector(
  [getSortedConversations],
  sorted => idsOf(sorted.filter(isConfirmedContact)),
);
export const getPrivateContactsPubkeys = createStableSelector([getSortedConversations], sorted =>
  idsOf(sorted.filter(contact => isConfirmedContact(contact) && !contact.isBlocked)),
);

/** Each of us accepted the other. */
const isConfirmedContact = (conversation: ConversationModelProps) =>
  conversation.isPrivate &&
  !conversation.isMe &&
  conversation.didApproveMe &&
  conversation.isApproved &&
  conversation.activeAt;

/**
 * Defined below the selectors that use it. That works because they call it only when they run,
 * after the module has loaded.
 */
const idsOf = (conversations: readonly ConversationModelProps[]) =>
  conversations.map(({ id }) => id);

/**
 * Counts what the lookup holds, including requests and conversations that no list shows.
 */
export const getConversationsCount = createStableSelector(
  [getConversationLookup],
  lookup => Object.keys(lookup).length,
);
/**
 * Also counts a pinned conversation that is not listed, so the number can be higher than what the
 * user sees pinned.
 */
export const getNumberOfPinnedConversations = createStableSelector(
  [getConversationLookup],
  lookup => Object.values(lookup).filter(({ isPinned }) => isPinned).length,
);
/** Accounts only, no groups. */
export const getBlockedPubkeys = createStableSelector([getConversationLookup], () =>
  stateSurroundings.get().blocked.getBlockedNumbers(),
);

/**
 * Undefined as long as the lookup has no conversation with ourselves.
 */
export const getMe = (state: WithConversations & WithUser) =>
  getConversationLookup(state)[getOurNumber(state)];
/**
 * Reads the storage, which is not part of the state. It is a plain function for that reason: a
 * memoized one could go on giving the answer for an earlier id.
 */
export const getOurPrimaryConversation = (state: WithConversations) =>
  getConversationLookup(state)[Storage.get('primaryDevicePubKey', '')];

export function getSelectedConversation(
  state: WithConversations,
): ConversationModelProps | undefined {
  // Taken from the lookup and not from a list, so the open conversation may be one that the left
  // pane leaves out, such as a request. The result is undefined if the key has no conversation.
  const key = getSelectedConversationKey(state);
  return key ? getConversationLookup(state)[key] : undefined;
}

/** Answers a question about the open conversation; no while none is open. */
const ofSelected =
  (question: (conversation: ConversationModelProps) => boolean | undefined) =>
  (state: WithConversations): boolean => {
    // The questions may answer undefined for an absent field; Boolean turns that into no, so
    // callers get a real boolean.
    const conversation = getSelectedConversation(state);
    return Boolean(conversation && question(conversation));
  };

export const getSelectedConversationIsPublic = ofSelected(({ isPublic }) => isPublic);
/**
 * False both when we may not write and when nothing is open.
 */
export const getIsTypingEnabled = ofSelected(canWriteIn);
export const isGroupConversation = ofSelected(({ type }) => type === 'group');
export const isClosedGroupConversation = ofSelected(isClosedGroup);
/**
 * Asks for the type as well, where getSelectedConversationIsPublic goes by isPublic alone.
 */
export const isPublicGroupConversation = ofSelected(
  ({ type, isPublic }) => type === 'group' && isPublic,
);
export const getIsSelectedPrivate = ofSelected(({ isPrivate }) => isPrivate);
export const getIsSelectedBlocked = ofSelected(({ isBlocked }) => isBlocked);
export const getIsSelectedNoteToSelf = ofSelected(({ isMe }) => isMe);

/** Nothing while no conversation is open. */
export function getCurrentNotificationSettingText(state: WithConversations): string | undefined {
  const conversation = getSelectedConversation(state);
  // A conversation without a setting is described as 'all', by the default of the function called
  // here.
  return conversation && describeNotificationSetting(conversation.currentNotificationSetting);
}

/** What the header of the open conversation shows. */
export interface ConversationHeaderTitleProps
  extends Pick<
    ConversationModelProps,
    'profileName' | 'name' | 'subscriberCount' | 'currentNotificationSetting'
  > {
  /**
   * These fields are required, unlike their counterparts in the props, so the header need not deal
   * with absent ones.
   */
  readonly conversationKey: string;
  readonly isKickedFromGroup: boolean;
  readonly isMe: boolean;
  readonly isPublic: boolean;
  readonly isGroup: boolean;
  readonly members: string[];
}

/**
 * One shared array for all conversations without members. A literal in the selector would be a new
 * object each time and look like a change. It must not be written to.
 */
const NO_MEMBERS: string[] = [];

/**
 * Passes undefined on while nothing is open, and otherwise copies just what the header needs.
 */
export const getConversationHeaderTitleProps = createStableSelector(
  [getSelectedConversation],
  (conversation): ConversationHeaderTitleProps | undefined =>
    conversation && {
      conversationKey: conversation.id,
      isKickedFromGroup: Boolean(conversation.isKickedFromGroup),
      isMe: Boolean(conversation.isMe),
      isPublic: Boolean(conversation.isPublic),
      isGroup: conversation.type === 'group',
      members: conversation.members ?? NO_MEMBERS,
      profileName: conversation.profileName,
      name: conversation.name,
      subscriberCount: conversation.subscriberCount,
      currentNotificationSetting: conversation.currentNotificationSetting,
    },
);

export const isRightPanelShowing = (state: WithConversations) =>
  getConversations(state).showRightPanel;
export const isShareContact = (state: WithConversations) =>
  getConversations(state).showShareContact;
/**
 * Null stands for a closed panel, and hasSidePanel compares with exactly that instead of asking
 * whether the value is truthy.
 */
export const getViewContactPanel = (state: WithConversations) =>
  getConversations(state).showViewContactPanel;
/** Something stands beside the messages. In a narrow window it lies over them. */
export const hasSidePanel = (state: WithConversations) =>
  isRightPanelShowing(state) || isShareContact(state) || getViewContactPanel(state) !== null;
/**
 * Hands out what the state holds without building anything new, so it needs no memoizing.
 */
export const getLightBoxOptions = (state: WithConversations) => getConversations(state).lightBox;
export const getMentionsInput = (state: WithConversations) =>
  getConversations(state).mentionMembers;
