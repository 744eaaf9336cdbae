/** Opens conversations and pages through them: loads their messages into the store of the screens. */
import type { UnknownAction } from '@reduxjs/toolkit';
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { sleepFor } from '../../core/promises';
import { channels } from '../../data/channel';
import { Data } from '../../data/data';
import {
  type FetchedPage,
  openConversationToSpecificMessage as openAtMessage,
  openConversationExternal,
  pageFetchEnded,
  pageFetchStarted,
} from '../../state/conversations';
import type { MessageModelProps } from '../../state/message-props';
import { getFocusedSettingsSection, SectionType, showLeftPaneSection } from '../../state/section';
import { getMessagesByConversation } from './load-messages';
import { getConversation } from './registry';

/** After a page that could not be loaded. */
const PAUSE_MS = DURATION.SECONDS;

/** Counts what the user opens: a slow conversation must not open over a later one, or the next message goes astray. */
let latestOpening = 0;

let conversationToCome: string | undefined;

/** The one that the user has asked for, until it shows. What is typed is meant for it already. */
export const getConversationToCome = (): string | undefined => conversationToCome;

/** The action shows what was loaded, unless the user has opened another conversation meanwhile. */
async function openOnceLoaded<Loaded>(
  conversationKey: string,
  load: () => Promise<Loaded>,
  createAction: (loaded: Loaded) => UnknownAction,
): Promise<void> {
  latestOpening += 1;
  const opening = latestOpening;
  const isLatest = () => opening === latestOpening;
  conversationToCome = conversationKey;
  let loaded: Loaded;
  try {
    loaded = await load();
  } finally {
    if (isLatest()) {
      conversationToCome = undefined;
    }
  }
  // Lists of the past still name deleted ones.
  if (isLatest() && getConversation(conversationKey)) {
    globalThis.inboxStore?.dispatch(createAction(loaded));
  }
}

/** Counts what the user begins that will open a conversation: only the latest may, whichever ends first. */
let latestPlan = 0;

/** Gives what tells whether the user has opened a conversation since, or has begun what will. */
export function watchForOpening(): () => boolean {
  const opening = latestOpening;
  const plan = latestPlan;
  return () => opening !== latestOpening || plan !== latestPlan;
}

/**
 * For what takes a while before it opens a conversation, as joining a room does. Called as that begins, it gives what tells
 * at the end whether the user has turned to another one since, or is writing: their next words would go astray.
 */
export function watchForTurningAway(): () => boolean {
  latestPlan += 1;
  const hasOpened = watchForOpening();
  return () => hasOpened() || isWriting();
}

/** Only the field for messages has a formatted text. */
const isWriting = () =>
  Boolean((globalThis.document?.activeElement as HTMLElement | null)?.isContentEditable);

/** A page around the given message, else around the first unread one, else the newest. */
export async function getMessages(
  conversationKey: string,
  messageId: string | null,
): Promise<MessageModelProps[]> {
  if (!getConversation(conversationKey)) {
    log.error('Failed to get convo on reducer.');
    return [];
  }
  const start = Date.now();
  const messages = await getMessagesByConversation(conversationKey, messageId);
  log.info(`Loaded ${messages.length} messages in ${Date.now() - start}ms.`);
  return messages.map(message => message.getMessageModelProps());
}

export async function openConversationWithMessages({
  conversationKey,
  messageId = null,
  vyn,
}: {
  readonly conversationKey: string;
  readonly messageId?: string | null;
  /** The name by which the user found the account. */
  readonly vyn?: string;
}): Promise<void> {
  if (vyn) {
    saveVynName(conversationKey, vyn).catch(error => log.error('A name is not kept:', error));
  }
  await openOnceLoaded(
    conversationKey,
    () =>
      Promise.all([
        Data.getFirstUnreadMessageIdInConversation(conversationKey),
        Data.getLastMessageIdInConversation(conversationKey),
        getMessages(conversationKey, messageId),
      ]),
    ([firstUnreadIdOnOpen, mostRecentMessageIdOnOpen, initialMessages]) =>
      openConversationExternal({
        conversationKey,
        firstUnreadIdOnOpen,
        mostRecentMessageIdOnOpen,
        initialMessages,
      }),
  );
}

/** Also out of the settings, which stand where it is to show. */
export async function showConversation(conversationKey: string): Promise<void> {
  await openConversationWithMessages({ conversationKey });
  const store = globalThis.inboxStore;
  if (store && getFocusedSettingsSection(store.getState())) {
    store.dispatch(showLeftPaneSection(SectionType.Message));
  }
}

/** Also moves within the open conversation. */
export async function openConversationToSpecificMessage({
  conversationKey,
  messageIdToNavigateTo,
  shouldHighlightMessage,
}: {
  readonly conversationKey: string;
  readonly messageIdToNavigateTo: string;
  readonly shouldHighlightMessage: boolean;
}): Promise<void> {
  await openOnceLoaded(
    conversationKey,
    () =>
      Promise.all([
        Data.getLastMessageIdInConversation(conversationKey),
        getMessages(conversationKey, messageIdToNavigateTo),
      ]),
    ([mostRecentMessageIdOnOpen, initialMessages]) =>
      openAtMessage({
        conversationKey,
        messageIdToNavigateTo,
        mostRecentMessageIdOnOpen,
        shouldHighlightMessage,
        initialMessages,
      }),
  );
}

/** Also where it is open already, and the user somewhere further up. */
export async function openAtUnread(conversationKey: string): Promise<void> {
  const hasOpenedAnother = watchForOpening();
  const open = globalThis.inboxStore?.getState().conversations.selectedConversation;
  const unreadId =
    open === conversationKey && (await Data.getFirstUnreadMessageIdInConversation(conversationKey));
  if (hasOpenedAnother()) {
    return;
  }
  await (unreadId
    ? openConversationToSpecificMessage({
        conversationKey,
        messageIdToNavigateTo: unreadId,
        shouldHighlightMessage: false,
      })
    : openConversationWithMessages({ conversationKey }));
}

/** Of the open conversation. Gives false when the user turned to another one meanwhile. */
export async function loadNewestMessages(conversationKey: string): Promise<boolean> {
  const opening = latestOpening;
  const newest = await Data.getLastMessageIdInConversation(conversationKey);
  const state = globalThis.inboxStore?.getState().conversations;
  if (!newest || opening !== latestOpening || state?.selectedConversation !== conversationKey) {
    return false;
  }
  if (!state.messages.some(({ propsForMessage }) => propsForMessage.id === newest)) {
    await openConversationToSpecificMessage({
      conversationKey,
      messageIdToNavigateTo: newest,
      shouldHighlightMessage: false,
    });
  }
  return true;
}

/** Older messages than the given one, which is the oldest that shows. */
export function fetchTopMessagesForConversation(
  conversationKey: string,
  oldTopMessageId: string,
): Promise<void> {
  return fetchPage(async () => {
    const [oldest] = await channels.getOldestMessageInConversation(conversationKey);
    const isFirst = oldest?.id === oldTopMessageId;
    const messagesProps = isFirst ? [] : await getMessages(conversationKey, oldTopMessageId);
    return { conversationKey, messagesProps, oldTopMessageId };
  });
}

/** Newer messages than the given one, which is the newest that shows. */
export function fetchBottomMessagesForConversation(
  conversationKey: string,
  oldBottomMessageId: string,
): Promise<void> {
  return fetchPage(async () => {
    const newest = await Data.getLastMessageIdInConversation(conversationKey);
    const isLast = newest === oldBottomMessageId;
    return {
      conversationKey,
      messagesProps: isLast ? [] : await getMessages(conversationKey, oldBottomMessageId),
      oldBottomMessageId,
      newMostRecentMessageIdInConversation: newest ?? oldBottomMessageId,
    };
  });
}

async function fetchPage(load: () => Promise<FetchedPage>): Promise<void> {
  globalThis.inboxStore?.dispatch(pageFetchStarted());
  const page = await load().catch(async error => {
    log.error('A page of messages could not be loaded:', error);
    // Whoever is near its end asks again at once.
    await sleepFor(PAUSE_MS);
    return null;
  });
  globalThis.inboxStore?.dispatch(pageFetchEnded(page));
}

/** For an account that has given itself no name. */
async function saveVynName(conversationKey: string, displayName: string): Promise<void> {
  const conversation = getConversation(conversationKey);
  if (!conversation?.getMivraProfile()?.displayName) {
    await conversation?.setMivraProfile({ displayName });
  }
}
