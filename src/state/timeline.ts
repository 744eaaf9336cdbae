/** The messages of the open conversation as its list draws them, and what each part of a row needs to know. */
import { createSelector, weakMapMemoize } from '@reduxjs/toolkit';
import { isSameDay } from 'date-fns';
import { log } from '../core/log';
import { openGroupPrefixRegex } from '../core/room-id';
import type { ConversationType } from '../data/conversation-record';
import type { ReactionSummary } from '../data/message-record';
import type { ConversationModelProps } from './conversation-props';
import { getConversationLookup, getConversations, type WithConversations } from './conversations';
import type {
  MessageModelProps,
  PropsForAttachment,
  PropsForCallNotification,
  PropsForDataExtractionNotification,
  PropsForGroupInvitation,
  PropsForGroupUpdateMessage,
  PropsForMessage,
  PropsForMessageRequestResponse,
  PropsForPayment,
  PropsForSharedContact,
  PropsForTimerNotification,
} from './message-props';
import { createMemory, createStableSelector } from './stable';
import { getOurNumber, type WithUser } from './user';

/** A series is a run of messages by one sender. */
export interface SortedMessageModelProps extends MessageModelProps {
  readonly firstMessageOfSeries: boolean;
  readonly lastMessageOfSeries: boolean;
}

/** What the message list draws, entry by entry. */
export interface MessageTypeEntry {
  readonly showUnreadIndicator: boolean;
  /** The message's time, when another day begins with it. */
  readonly showDateBreak?: number;
  readonly message: TimelineMessage;
}

type TimelineMessage = {
  [Kind in keyof TimelineProps]: {
    readonly messageType: Kind;
    readonly props: TimelineProps[Kind];
  };
}[keyof TimelineProps];

interface TimelineProps {
  'data-extraction': PropsForDataExtractionNotification;
  'message-request-response': PropsForMessageRequestResponse;
  'group-invitation': PropsForGroupInvitation;
  payment: PropsForPayment;
  'shared-contact': PropsForSharedContact;
  'group-notification': PropsForGroupUpdateMessage;
  'timer-notification': PropsForTimerNotification;
  'call-notification': PropsForCallNotification;
  'regular-message': { readonly messageId: string };
}

/** A message with what its conversation, its sender and our rights there add. */
export interface MessageRenderingProps extends SortedMessageModelProps {
  readonly propsForMessage: RenderedMessage;
}

interface RenderedMessage extends PropsForMessage {
  readonly isBlocked: boolean;
  readonly isPublic: boolean;
  readonly isOpenGroupV2: boolean;
  readonly isKickedFromGroup: boolean;
  readonly weAreAdmin: boolean;
  readonly isSenderAdmin: boolean;
  /** At least from our own screen. */
  readonly isDeletable: boolean;
  readonly isDeletableForEveryone: boolean;
  readonly conversationType: ConversationType;
  readonly authorAvatarPath: string | null;
  readonly authorProfileName: string;
  readonly authorName: string | null;
}

const hasTime = ({ propsForMessage }: MessageModelProps) =>
  Boolean(propsForMessage.timestamp || propsForMessage.receivedAt);

/** Newest first. */
export function sortMessages(
  messages: readonly MessageModelProps[],
  isRoom: boolean,
): MessageModelProps[] {
  if (!isRoom && !messages.every(hasTime)) {
    throw new Error('Found some messages without any timestamp set');
  }
  const timeOf = ({
    propsForMessage: { serverTimestamp, timestamp, receivedAt },
  }: MessageModelProps) => (isRoom ? serverTimestamp : timestamp || receivedAt) ?? 0;
  return messages.toSorted((left, right) => timeOf(right) - timeOf(left));
}

/** Takes the messages newest first. */
export function updateFirstMessageOfSeries(
  messages: readonly MessageModelProps[],
): SortedMessageModelProps[] {
  const senderAt = (index: number) => messages[index]?.propsForMessage.sender;
  return messages.map((message, index) => ({
    ...message,
    firstMessageOfSeries: senderAt(index) !== senderAt(index + 1),
    lastMessageOfSeries: senderAt(index) !== senderAt(index - 1),
  }));
}

/** A message without any time must not take the others off the screen. */
function sortDatedMessages(
  messages: readonly MessageModelProps[],
  isRoom: boolean,
): MessageModelProps[] {
  try {
    return sortMessages(messages, isRoom);
  } catch (error) {
    log.error('Cannot show every message:', error);
    return sortMessages(messages.filter(hasTime), isRoom);
  }
}

const getMessages = (state: WithConversations) => getConversations(state).messages;
const getFirstUnreadMessageId = (state: WithConversations) =>
  getConversations(state).firstUnreadMessageId;

/** Nothing when no message is loaded, or their conversation is gone. */
function isRoomOpen(state: WithConversations): boolean | undefined {
  const id = getMessages(state)[0]?.propsForMessage.convoId;
  return id && getConversationLookup(state)[id] ? openGroupPrefixRegex.test(id) : undefined;
}

const rememberSorted = createMemory<SortedMessageModelProps>();

export const getSortedMessagesOfSelectedConversation = createStableSelector(
  [getMessages, isRoomOpen],
  (messages, isRoom) =>
    isRoom === undefined
      ? []
      : updateFirstMessageOfSeries(sortDatedMessages(messages, isRoom)).map(message =>
          rememberSorted(message.propsForMessage.id, message),
        ),
);

/** The first that a message has decides. */
const NOTICES = [
  ['data-extraction', 'propsForDataExtractionNotification'],
  ['message-request-response', 'propsForMessageRequestResponse'],
  ['group-invitation', 'propsForGroupInvitation'],
  ['payment', 'propsForPayment'],
  ['shared-contact', 'propsForSharedContact'],
  ['group-notification', 'propsForGroupUpdateMessage'],
  ['timer-notification', 'propsForTimerNotification'],
  ['call-notification', 'propsForCallNotification'],
] as const;

const rememberProps = createMemory<TimelineMessage['props']>();
const rememberMessage = createMemory<TimelineMessage>();
const rememberEntry = createMemory<MessageTypeEntry>();

function toTimelineMessage(message: MessageModelProps): TimelineMessage {
  const messageId = message.propsForMessage.id;
  const [messageType, field] = NOTICES.find(([, field]) => message[field]) ?? ['regular-message'];
  const props = rememberProps(messageId, { ...(field && message[field]), messageId });
  return rememberMessage(messageId, { messageType, props } as TimelineMessage);
}

export const getSortedMessagesTypesOfSelectedConversation = createStableSelector(
  [getSortedMessagesOfSelectedConversation, getFirstUnreadMessageId],
  (messages, firstUnreadMessageId) =>
    messages.map((message, index): MessageTypeEntry => {
      const { id } = message.propsForMessage;
      const time = shownTimeOf(message);
      const older = messages[index + 1];
      return rememberEntry(id, {
        showUnreadIndicator: id === firstUnreadMessageId,
        showDateBreak: older && isSameDay(time, shownTimeOf(older)) ? undefined : time,
        message: toTimelineMessage(message),
      });
    }),
);

const shownTimeOf = ({ propsForMessage }: MessageModelProps) =>
  propsForMessage.serverTimestamp || propsForMessage.timestamp;

export const getConversationHasUnread = (state: WithConversations) =>
  Boolean(getFirstUnreadMessageId(state));
/** It is so old that it is not loaded. */
export function isFirstUnreadMessageIdAbove(state: WithConversations): boolean {
  const id = getFirstUnreadMessageId(state);
  return (
    Boolean(id) && !getMessages(state).some(({ propsForMessage }) => propsForMessage.id === id)
  );
}
export const getMostRecentMessageId = (state: WithConversations) =>
  getConversations(state).mostRecentMessageId;
export const getOldestMessageId = (state: WithConversations) =>
  getSortedMessagesOfSelectedConversation(state).at(-1)?.propsForMessage.id;
export const getYoungestMessageId = (state: WithConversations) =>
  getSortedMessagesOfSelectedConversation(state)[0]?.propsForMessage.id;
export const getLoadedMessagesLength = (state: WithConversations) => getMessages(state).length;
export const getOldTopMessageId = (state: WithConversations) =>
  getConversations(state).oldTopMessageId;
export const getOldBottomMessageId = (state: WithConversations) =>
  getConversations(state).oldBottomMessageId;
export const areMoreMessagesBeingFetched = (state: WithConversations) =>
  getConversations(state).areMoreMessagesBeingFetched;
export const getShowScrollButton = (state: WithConversations) =>
  getConversations(state).showScrollButton;
export const getSelectedMessageIds = (state: WithConversations) =>
  getConversations(state).selectedMessageIds;
export const isMessageSelectionMode = (state: WithConversations) =>
  getSelectedMessageIds(state).length > 0;
export const getQuotedMessage = (state: WithConversations) => getConversations(state).quotedMessage;
export const getQuotedMessageToAnimate = (state: WithConversations) =>
  getConversations(state).animateQuotedMessageId || undefined;
export const getShouldHighlightMessage = (state: WithConversations) =>
  Boolean(getQuotedMessageToAnimate(state)) && getConversations(state).shouldHighlightMessage;
export const getNextMessageToPlayId = (state: WithConversations) =>
  getConversations(state).nextMessageToPlayId || undefined;

const getMessagesById = createSelector(
  [getSortedMessagesOfSelectedConversation],
  messages => new Map(messages.map(message => [message.propsForMessage.id, message])),
);

/** Nothing unless the message, its conversation and its sender are all in the store. */
export function getMessagePropsByMessageId(
  state: WithConversations & WithUser,
  id: string | undefined,
): MessageRenderingProps | undefined {
  const message = id && getMessagesById(state).get(id);
  if (!message) {
    return undefined;
  }
  const lookup = getConversationLookup(state);
  const conversation = lookup[message.propsForMessage.convoId];
  const sender = lookup[message.propsForMessage.sender];
  return (
    conversation && sender && renderMessage(message, conversation, sender, getOurNumber(state))
  );
}

const rememberRendered = createMemory<RenderedMessage>();
const rememberRendering = createMemory<MessageRenderingProps>();

/** Conversations change with each of their messages, but seldom in what counts here. */
const renderMessage = weakMapMemoize(
  (
    message: SortedMessageModelProps,
    conversation: ConversationModelProps,
    sender: ConversationModelProps,
    ourId: string,
  ): MessageRenderingProps => {
    const isOurs = sender.id === ourId;
    const admins = conversation.isPrivate ? [] : (conversation.groupAdmins ?? []);
    const weAreAdmin = admins.includes(ourId);
    const isPublic = Boolean(conversation.isPublic);
    const { id } = message.propsForMessage;
    const propsForMessage = rememberRendered(id, {
      ...message.propsForMessage,
      isBlocked: Boolean(conversation.isBlocked),
      isPublic,
      isOpenGroupV2: isPublic,
      isKickedFromGroup: Boolean(conversation.isKickedFromGroup),
      weAreAdmin,
      isSenderAdmin: admins.includes(sender.id),
      isDeletable: isOurs || !isPublic || weAreAdmin,
      isDeletableForEveryone: isOurs || (isPublic && weAreAdmin),
      conversationType: conversation.type,
      authorAvatarPath: sender.avatarPath ?? null,
      authorProfileName: (isOurs ? i18n('you') : sender.profileName) || 'Unknown',
      authorName: sender.name ?? null,
    });
    return rememberRendering(id, { ...message, propsForMessage });
  },
);

/** All that a row may need to know of its message. */
export type MessageRow = RenderedMessage &
  Pick<SortedMessageModelProps, 'firstMessageOfSeries' | 'lastMessageOfSeries'>;

/** A selector of what one part of a row draws: the same object until that changes. */
function ofMessage<Props>(pick: (row: MessageRow) => Props) {
  const remember = createMemory<Props>();
  const pickOnce = weakMapMemoize((message: MessageRenderingProps) => {
    const { propsForMessage, firstMessageOfSeries, lastMessageOfSeries } = message;
    const row = { ...propsForMessage, firstMessageOfSeries, lastMessageOfSeries };
    return remember(propsForMessage.id, pick(row));
  });
  return (state: WithConversations & WithUser, id: string | undefined): Props | undefined => {
    const message = getMessagePropsByMessageId(state, id);
    return message && pickOnce(message);
  };
}

/** Absent fields stay absent. */
function pickFields<Field extends keyof MessageRow>(...fields: Field[]) {
  return (row: MessageRow) =>
    Object.fromEntries(
      fields.filter(field => field in row).map(field => [field, row[field]]),
    ) as Pick<MessageRow, Field>;
}

export const getMessageRow = ofMessage(row => row);

export const getMessageAvatarProps = ofMessage(
  pickFields(
    'lastMessageOfSeries',
    'authorAvatarPath',
    'authorName',
    'sender',
    'authorProfileName',
    'conversationType',
    'direction',
    'isPublic',
    'isSenderAdmin',
  ),
);

export const getMessageAuthorProps = ofMessage(
  pickFields('firstMessageOfSeries', 'authorName', 'sender', 'authorProfileName', 'direction'),
);

const sortReacts = weakMapMemoize((reacts: Readonly<Record<string, ReactionSummary>>) =>
  Object.entries(reacts).sort(([, left], [, right]) => left.index - right.index),
);
const pickReacts = pickFields('convoId', 'conversationType', 'isPublic', 'reacts', 'serverId');

export const getMessageReactsProps = ofMessage(row => ({
  ...pickReacts(row),
  ...(row.reacts && { sortedReacts: sortReacts(row.reacts) }),
}));

export const getMessagePreviewProps = ofMessage(pickFields('attachments', 'previews'));
export const getMessageQuoteProps = ofMessage(pickFields('direction', 'quote'));
export const getMessageStatusProps = ofMessage(pickFields('direction', 'status'));
export const getMessageTextProps = ofMessage(
  pickFields('direction', 'status', 'text', 'isDeleted', 'conversationType'),
);

export const getMessageContextMenuProps = ofMessage(
  pickFields(
    'attachments',
    'sender',
    'convoId',
    'direction',
    'status',
    'isDeletable',
    'isPublic',
    'isOpenGroupV2',
    'weAreAdmin',
    'isSenderAdmin',
    'text',
    'serverTimestamp',
    'timestamp',
    'isBlocked',
    'isDeletableForEveryone',
    'isDeleted',
  ),
);

const NO_ATTACHMENTS: PropsForAttachment[] = [];
const pickAttachment = pickFields(
  'direction',
  'isTrustedForAttachmentDownload',
  'timestamp',
  'serverTimestamp',
  'sender',
  'convoId',
);

export const getMessageAttachmentProps = ofMessage(row => ({
  ...pickAttachment(row),
  attachments: row.attachments ?? NO_ATTACHMENTS,
}));

export const getMessageContentSelectorProps = ofMessage(
  pickFields(
    'firstMessageOfSeries',
    'lastMessageOfSeries',
    'direction',
    'serverTimestamp',
    'text',
    'timestamp',
    'previews',
    'quote',
    'attachments',
    'reacts',
  ),
);

const pickStatuses = pickFields(
  'direction',
  'isDeleted',
  'isTrustedForAttachmentDownload',
  'isPublic',
);

export const getMessageContentWithStatusesSelectorProps = ofMessage(row => ({
  ...pickStatuses(row),
  hasAttachments: Boolean(row.attachments?.length),
}));

export const getGenericReadableMessageSelectorProps = ofMessage(
  pickFields(
    'direction',
    'conversationType',
    'expirationLength',
    'expirationTimestamp',
    'isUnread',
    'isExpired',
    'convoId',
    'receivedAt',
    'isKickedFromGroup',
    'isDeleted',
  ),
);

export const getMessageIsDeletable = (
  state: WithConversations & WithUser,
  id: string | undefined,
) => getMessagePropsByMessageId(state, id)?.propsForMessage.isDeletable ?? false;

export const getIsMessageSelected = (state: WithConversations & WithUser, id: string | undefined) =>
  Boolean(getMessagePropsByMessageId(state, id)) && getSelectedMessageIds(state).includes(id ?? '');
