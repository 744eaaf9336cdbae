/**
 * Removes members for good: the others hear of it, and get a new key pair. Until they have it, the conversation keeps
 * whom it is due for, so that neither a crash nor a failed message lets somebody go on reading.
 */
import { DURATION } from '../../core/constants';
import { toHex } from '../../core/encoding';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { sleepFor, waitUntil } from '../../core/promises';
import { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { isOnline } from '../../network/status-view';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { addReceivedKeyPair } from '../receiving/closed-group-key-pairs';
import { getMessageQueue } from '../sending/message-queue';
import { ClosedGroupRemovedMembersMessage } from '../sending/messages/closed-group-control';
import type { ClosedGroupMessageParams } from '../sending/messages/closed-group-message';
import type { RawMessage } from '../sending/raw-message';
import type { SendingSurroundings } from '../sending/surroundings';
import { FutileSendError } from '../sending/swarm-delivery';
import { getLastChange, isIn, splitByDecision, whenTold, whenUpToDate } from './group-conversation';
import {
  createKeyPairMessage,
  findMisled,
  findUntold,
  getPendingWrappers,
  helpWithOldKeyPair,
  isLeftOut,
  isOnItsWay,
  type KeyPairWrapper,
  openOurWrapper,
  readControlMessage,
  sendLatestKeyPairToUsers,
} from './key-distribution';

const { CLOSED_GROUP_MESSAGE } = OstrelService.Envelope.Type;
const { Type } = OstrelService.DataMessage.ClosedGroupControlMessage;

/** Whoever can send can poll: this is for a swarm that never comes to an end, or tells us nothing. */
const LONGEST_WAIT_MS = 20 * DURATION.SECONDS;
/** Polls of a group where somebody writes come every few seconds. */
const OLDEST_NEWS_MS = 30 * DURATION.SECONDS;

/**
 * By group, the last removal of which we heard as a member. The new pair follows it, unless a program ended before. `heardAt` is
 * by a clock that nobody puts back.
 */
const lastRemovals = new Map<string, { readonly sentAt: number; readonly heardAt: number }>();

/** Does not save the conversation. */
export function demandRemoval(group: ConversationModel, removedMembers: readonly string[]): void {
  const { untoldRemovals = [] } = group.attributes;
  group.set({ untoldRemovals: [...new Set([...untoldRemovals, ...removedMembers])] });
  demandKeyPair(group, removedMembers);
}

function demandKeyPair(group: ConversationModel, removedMembers: readonly string[]): void {
  const { keyRotationDueFor = [] } = group.attributes;
  group.set({ keyRotationDueFor: [...new Set([...keyRotationDueFor, ...removedMembers])] });
}

/**
 * Another device has removed them, and brings the new pair. Should it be gone before, one of the creator's makes it. Does
 * not save the conversation.
 */
export function expectKeyPair(
  group: ConversationModel,
  removedMembers: readonly string[],
  sentAt: number,
): void {
  if (group.isAdmin(getOurPubKeyStrFromCache())) {
    demandKeyPair(
      group,
      removedMembers.filter(id => !isLeftOut(group, id)),
    );
  } else if (removedMembers.length > 0) {
    lastRemovals.set(group.id, { sentAt, heardAt: performance.now() });
  }
}

/** They are no members any more. Whatever is written after this call is sealed to the new pair. */
export async function sendRemovedMembers(
  group: ConversationModel,
  removedMembers: readonly string[],
  common?: ClosedGroupMessageParams,
): Promise<void> {
  await tellRemoval(group, removedMembers, common);
  if (group.isAdmin(getOurPubKeyStrFromCache())) {
    log.info(
      `Sending group update: A user was removed from ${group.id} and we are the admin. Generating and sending a new EncryptionKeyPair`,
    );
    await getMessageQueue().sendToGroup(await createKeyPairMessage(group));
  }
}

async function tellRemoval(
  group: ConversationModel,
  removedMembers: readonly string[],
  common?: ClosedGroupMessageParams,
): Promise<void> {
  const messages = common
    ? [{ ...common, removedMembers }]
    : splitByDecision(group, removedMembers).map(({ timestamp, ids }) => ({
        groupId: group.id,
        timestamp,
        removedMembers: ids,
      }));
  for (const message of messages) {
    await getMessageQueue().sendToGroup(new ClosedGroupRemovedMembersMessage(message));
  }
}

/**
 * Whatever is said in a group waits until nobody who was removed has its key pair, also what was written before. Who comes
 * and who goes does not wait: the message with the new pair, sealed to the old one, tells as much.
 */
export const prepareMessage: SendingSurroundings['prepareMessage'] = async (message, finish) => {
  if (message.encryption !== CLOSED_GROUP_MESSAGE || isAboutMembers(message)) {
    return;
  }
  const group = getConversationController().get(message.device);
  if (!group) {
    return;
  }
  await whenNewsIsHere(group);
  await whenNextPairIsHere(group);
  const isKeyPairDue = () => Boolean(group.get('keyRotationDueFor')?.length);
  if (!isKeyPairDue()) {
    return;
  }
  await completeRemovals(group);
  const pending = await getMessageQueue().pendingMessageCache.getForDevice(new PubKey(group.id));
  for (const change of pending.filter(isAboutMembers)) {
    if (isKeyPairDue()) {
      await finish(change);
    }
  }
  if (findReaders(group, undefined).length > 0) {
    throw new FutileSendError('Somebody who was removed could still read the message');
  }
};

/** What was written offline would else be sealed to a pair that was replaced meanwhile. */
async function whenNewsIsHere(group: ConversationModel): Promise<void> {
  const news = Promise.all([
    whenUpToDate(group.id, OLDEST_NEWS_MS),
    // After weeks of sleep only they can tell that somebody was removed.
    whenTold(OLDEST_NEWS_MS),
  ]).then(() => true);
  while (isIn(group) && !(await Promise.race([news, sleepFor(LONGEST_WAIT_MS)]))) {
    if (isOnline()) {
      log.warn('What is written to a group does not wait for news of it any longer');
      return;
    }
  }
}

async function whenNextPairIsHere(group: ConversationModel): Promise<void> {
  const { sentAt, heardAt } = lastRemovals.get(group.id) ?? { sentAt: 0, heardAt: 0 };
  const isHere = () => (group.get('newestKeyPairSentAt') ?? 0) >= sentAt;
  if (isIn(group) && !isHere()) {
    await waitUntil(isHere, heardAt + LONGEST_WAIT_MS - performance.now()).catch(() =>
      log.warn(`Nobody has made a new key pair for ${group.idForLogging()}`),
    );
  }
}

function isAboutMembers({ plainTextBuffer }: RawMessage): boolean {
  const type = readControlMessage(plainTextBuffer)?.type;
  return type !== undefined && type !== Type.NAME_CHANGE;
}

/** The swarm has the message that brings the new pair. */
export async function takeOverNewKeyPair(
  groupId: string,
  wrappers: readonly KeyPairWrapper[],
): Promise<void> {
  const group = getConversationController().get(groupId);
  const keyPair = group && (await openOurWrapper(groupId, wrappers));
  if (!keyPair) {
    return;
  }
  log.info(`KeyPairMessage for ClosedGroup ${groupId} is sent. Saving the new encryptionKeyPair.`);
  const now = getNowWithNetworkOffset();
  await addReceivedKeyPair(group, keyPair, now);
  // Another device of ours may have removed somebody after it was made.
  group.set({ keyRotationDueFor: findRemovedHolders(group, wrappers, now), leftOutOfKeyPair: [] });
  await group.commit();
}

/** Before the pair is stored: from then on we would seal to it. Does not save the conversation. */
export function noteRemovedHolders(
  group: ConversationModel,
  wrappers: readonly KeyPairWrapper[],
  sentAt: number,
): void {
  const isNewest = sentAt >= (group.get('newestKeyPairSentAt') ?? 0);
  if (isNewest && group.isAdmin(getOurPubKeyStrFromCache())) {
    demandRemoval(group, findRemovedHolders(group, wrappers, sentAt));
  }
}

function findRemovedHolders(
  { attributes: { members, zombies, memberChanges = {} } }: ConversationModel,
  wrappers: readonly KeyPairWrapper[],
  sentAt: number,
): string[] {
  return wrappers
    .map(({ publicKey }) => toHex(publicKey))
    .filter(id => {
      const removedAt = !members.includes(id) && !zombies.includes(id) && memberChanges[id];
      return removedAt && sentAt > removedAt;
    });
}

/**
 * Two devices of ours may change the members at the same time. A new pair is then also for the one whom the other device
 * removed: whichever hears of it makes another pair. Whoever joined meanwhile gets it now, from the device that made it:
 * only that one knows whom it left out on purpose. The news of a removal may come late, or never.
 */
export async function correctHolders(
  group: ConversationModel,
  wrappers: readonly KeyPairWrapper[],
  sentAt: number,
  isNew: boolean,
): Promise<void> {
  const ourId = getOurPubKeyStrFromCache();
  if (!group.isAdmin(ourId)) {
    return;
  }
  const removedHolders = findRemovedHolders(group, wrappers, sentAt);
  if (removedHolders.length > 0) {
    demandRemoval(group, removedHolders);
    await group.commit();
    replacePair(group, wrappers, sentAt, isNew).catch(error =>
      log.error('Somebody who was removed still has the key pair of a group:', error),
    );
    return;
  }
  const holders = wrappers.map(({ publicKey }) => toHex(publicKey));
  const others = group.get('members').filter(id => id !== ourId && !holders.includes(id));
  if (isNew && !(await isOnItsWay(group.id, wrappers))) {
    const { keyRotationDueFor = [] } = group.attributes;
    group.set({
      leftOutOfKeyPair: others,
      // Whoever was removed after it was made waits for another one.
      keyRotationDueFor: keyRotationDueFor.filter(id => getLastChange(group, id) > sentAt),
    });
    await group.commit();
    sendLatestKeyPairToUsers(group.id, findMisled(group, holders, sentAt));
  } else {
    for (const id of others) {
      helpWithOldKeyPair(group.id, id, sentAt);
    }
  }
}

async function replacePair(
  group: ConversationModel,
  wrappers: readonly KeyPairWrapper[],
  sentAt: number,
  isNew: boolean,
): Promise<void> {
  await whenUpToDate(group.id);
  const removedHolders = findRemovedHolders(group, wrappers, sentAt);
  if (removedHolders.length > 0) {
    // One of ours that is on its way may be older for the others.
    await (isNew ? sendRemovedMembers(group, removedHolders) : completeRemovals(group));
  }
}

export async function completeRemovals(group: ConversationModel): Promise<void> {
  if (!isIn(group)) {
    return;
  }
  const stillReading = findReaders(group, await getPendingWrappers(group.id));
  const untold = await findUntold(group, 'untoldRemovals');
  if (stillReading.length > 0) {
    await sendRemovedMembers(group, [...new Set([...stillReading, ...untold])]);
  } else if (untold.length > 0) {
    await tellRemoval(group, untold);
  }
}

/** Those removed who have the pair of the wrappers as well; without wrappers all of them. */
function findReaders(
  group: ConversationModel,
  wrappers: readonly KeyPairWrapper[] | undefined,
): string[] {
  const holders = wrappers?.map(({ publicKey }) => toHex(publicKey));
  return (group.get('keyRotationDueFor') ?? []).filter(
    // Somebody may have joined again.
    id => !group.get('members').includes(id) && (!holders || holders.includes(id)),
  );
}
