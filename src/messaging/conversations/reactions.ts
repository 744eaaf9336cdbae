/** Emoji on messages: at most one of each account. */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { getOurProfile, getOurPubKeyStrFromCache } from '../../core/own-identity';
import { oneAfterAnother } from '../../core/promises';
import { Data } from '../../data/data';
import { getRecentReactions, saveRecentReations } from '../../data/item-store';
import type { Reaction, ReactionSummary } from '../../data/message-record';
import { mayWriteIn } from '../../state/may-write-in';
import type { ConversationModel } from './conversation';
import { getDestination } from './destination';
import { getMessageById, getMessagesBySentAt } from './load-messages';
import type { MessageModel } from './message';
import { conversationsSurroundings, type Destination } from './surroundings';

const ADD = 0;
const REMOVE = 1;

const MAX_RECENT_REACTIONS = 6;

/** So many reactions in a minute, and no more. */
const RATE_LIMIT = 20;
const RATE_PERIOD_MS = DURATION.MINUTES;

/** That we take from one account on one message. What takes back the one before may only be late. */
const MOST_BY_ONE = RATE_LIMIT;

/** When the latest reactions were asked for, oldest first. */
let latestRequests: number[] = [];

/** Whether an emoji comes or goes depends on the choice before, which may still be under way. */
const inTurn = oneAfterAnother();

/** The user picked an emoji on a message: one that is there already goes again. Gives nothing when that was refused. */
export async function sendMessageReaction(
  messageId: string,
  emoji: string,
): Promise<Reaction | undefined> {
  const chosen = await inTurn(() => react(messageId, emoji));
  await chosen?.send();
  return chosen?.reaction;
}

/** It shows at once, before it is sent. */
async function react(
  messageId: string,
  emoji: string,
): Promise<{ reaction: Reaction; send: () => Promise<unknown> } | undefined> {
  const message = await getMessageById(messageId);
  const conversation = message?.getConversation();
  const sentAt = message?.get('sent_at');
  if (!message || !conversation?.hasReactions() || !sentAt) {
    log.warn(`Message ${messageId} takes no reaction`);
    return undefined;
  }
  if (!mayWriteIn(conversation.getConversationModelProps()) || !isWithinRateLimit()) {
    return undefined;
  }
  const us = getOurPubKeyStrFromCache();
  const ours = Object.entries(message.get('reacts') ?? {})
    .filter(([, { senders }]) => Object.hasOwn(senders, us))
    .map(([reacted]) => reacted);
  const isTakenBack = ours.includes(emoji);
  const [other] = ours;
  const reaction = { id: sentAt, author: us, emoji, action: isTakenBack ? REMOVE : ADD };
  const replaced = !isTakenBack && other ? [{ ...reaction, emoji: other, action: REMOVE }] : [];
  const changes = [...replaced, reaction];
  // Fails where nobody can write, before anything is stored.
  const destination = getDestination(conversation);
  await rememberReaction(emoji);
  for (const change of changes) {
    await handleMessageReaction(change, { sender: us, conversationId: conversation.id });
  }
  return {
    reaction,
    send: () =>
      Promise.all(changes.map(change => sendReaction(conversation, destination, message, change))),
  };
}

/** One for a message whose files are still on their way leaves after that. */
async function sendReaction(
  conversation: ConversationModel,
  destination: Destination,
  source: MessageModel,
  reaction: Reaction,
): Promise<void> {
  const { sendChatMessage } = conversationsSurroundings.get();
  const timestamp = Number(source.get('sent_at'));
  const message = { timestamp, body: '', reaction, zefuProfile: getOurProfile() };
  const send = async () => {
    if (destination.to === 'contact') {
      await sendChatMessage(message, { ...destination, to: 'ourDevices' });
    }
    await sendChatMessage(message, destination);
  };
  const isOnItsWay = source.getMessagePropStatus() === 'sending';
  try {
    await (isOnItsWay ? conversation.queueSend(send) : conversation.queueJob(send));
  } catch (error) {
    log.error(`The reaction ${reaction.id} is not on its way yet:`, error);
  }
}

function isWithinRateLimit(): boolean {
  const now = Date.now();
  latestRequests = latestRequests.filter(time => now - time < RATE_PERIOD_MS);
  if (latestRequests.length >= RATE_LIMIT) {
    return false;
  }
  latestRequests.push(now);
  return true;
}

async function rememberReaction(emoji: string): Promise<void> {
  const recent = getRecentReactions();
  if (recent[0] !== emoji) {
    const others = recent.filter(other => other !== emoji);
    await saveRecentReations([emoji, ...others].slice(0, MAX_RECENT_REACTIONS));
  }
}

/**
 * Applies a reaction to the stored message that it is for. Only a message of the given conversation can be meant; for
 * our own copies that is the one that `syncTarget` names.
 */
export async function handleMessageReaction(
  { id, emoji, action }: Reaction,
  {
    sender,
    conversationId,
    messageHash,
  }: {
    readonly sender: string;
    readonly conversationId: string;
    /** Of the message that carried it; our own reaction has none until its copy comes back. */
    readonly messageHash?: string;
  },
): Promise<MessageModel | undefined> {
  const candidates = await getMessagesBySentAt(Number(id), conversationId);
  const message = candidates.find(candidate => !candidate.get('isPublic'));
  if (!emoji || !message) {
    log.warn(`Dropping a reaction: there is no emoji, or no message of ${id}`);
    return undefined;
  }
  const isNew = await message.change(() =>
    changeReactions(message, emoji, action, sender, messageHash),
  );
  return isNew ? message : undefined;
}

/** Gives false for one that is there already, and for a message that its writer has taken back meanwhile. */
function changeReactions(
  message: MessageModel,
  emoji: string,
  action: number,
  sender: string,
  messageHash = '',
): boolean {
  if (message.get('isDeleted')) {
    return false;
  }
  const reacts = new Map(Object.entries(message.get('reacts') ?? {}));
  const { reactsIndex = 0 } = message.attributes;
  const { index = reactsIndex, senders: oldSenders = {} } = reacts.get(emoji) ?? {};
  const senders = new Map(Object.entries(oldSenders));
  if (action === ADD) {
    if (senders.get(sender)) {
      log.warn('Received duplicate message reaction. Dropping it. id:', senders.get(sender));
      return false;
    }
    if (countBy(sender, reacts) >= MOST_BY_ONE && !senders.has(sender)) {
      log.warn(`Dropping a reaction: ${sender} has enough of them on one message`);
      return false;
    }
    senders.set(sender, messageHash);
  } else {
    senders.delete(sender);
  }
  if (senders.size > 0) {
    reacts.set(emoji, { count: senders.size, index, senders: Object.fromEntries(senders) });
    message.set({ reactsIndex: Math.max(reactsIndex, index + 1) });
  } else {
    reacts.delete(emoji);
  }
  message.set({ reacts: reacts.size > 0 ? Object.fromEntries(reacts) : undefined });
  return true;
}

const countBy = (sender: string, reacts: ReadonlyMap<string, ReactionSummary>): number =>
  [...reacts.values()].filter(({ senders }) => Object.hasOwn(senders, sender)).length;

/** By the emoji, percent-encoded. */
type OpenGroupReactions = Readonly<
  Record<
    string,
    { readonly count: number; readonly index: number; readonly reactors: readonly string[] }
  >
>;

/** Takes over how a room's server sums up the reactions to a post. */
export async function handleOpenGroupMessageReactions(
  reactions: OpenGroupReactions,
  { serverId, conversationId }: { readonly serverId: number; readonly conversationId: string },
): Promise<MessageModel | undefined> {
  const [messageId] = await Data.getMessageIdsFromServerIds([serverId], conversationId);
  const message = messageId === undefined ? null : await getMessageById(messageId);
  if (!message) {
    log.warn(`Cannot find the original reacted message ${serverId}.`);
    return undefined;
  }
  const reacts = Object.entries(reactions).map(([emoji, { count, index, reactors }]) => {
    const senders = Object.fromEntries(reactors.map(id => [id, String(serverId)]));
    return [decodeURIComponent(emoji), { count, index, senders }] as const;
  });
  const isThere = await message.change(() => {
    message.set({ reacts: reacts.length > 0 ? Object.fromEntries(reacts) : undefined });
  });
  return isThere ? message : undefined;
}
