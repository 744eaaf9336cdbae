/**
 * Removes members for good: the others hear of it, and get a new key pair. Until they have it, the conversation keeps
 * whom it is due for, so that neither a crash nor a failed message lets somebody go on reading.
 */
import { toHex } from '../../core/encoding';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { addReceivedKeyPair } from '../receiving/closed-group-key-pairs';
import { getMessageQueue } from '../sending/message-queue';
import { ClosedGroupRemovedMembersMessage } from '../sending/messages/closed-group-control';
import type { ClosedGroupMessageParams } from '../sending/messages/closed-group-message';
import { getLastChange, isIn, splitByDecision, whenUpToDate } from './group-conversation';
import {
  createKeyPairMessage,
  findMisled,
  findUntold,
  getPendingWrappers,
  helpWithOldKeyPair,
  isOnItsWay,
  type KeyPairWrapper,
  openOurWrapper,
  sendLatestKeyPairToUsers,
} from './key-distribution';

/** Does not save the conversation. */
export function demandRemoval(group: ConversationModel, removedMembers: readonly string[]): void {
  const { untoldRemovals = [] } = group.attributes;
  group.set({ untoldRemovals: [...new Set([...untoldRemovals, ...removedMembers])] });
  demandKeyPair(group, removedMembers);
}

/** Nor does this one. */
export function demandKeyPair(group: ConversationModel, removedMembers: readonly string[]): void {
  const { keyRotationDueFor = [] } = group.attributes;
  group.set({ keyRotationDueFor: [...new Set([...keyRotationDueFor, ...removedMembers])] });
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
  const stillReading = findRemovedReaders(group, await getPendingWrappers(group.id));
  const untold = await findUntold(group, 'untoldRemovals');
  if (stillReading.length > 0) {
    await sendRemovedMembers(group, [...new Set([...stillReading, ...untold])]);
  } else if (untold.length > 0) {
    await tellRemoval(group, untold);
  }
}

/** Those removed who could read what is written now; with the wrappers of a pair only those who get that one, too. */
export function findRemovedReaders(
  group: ConversationModel,
  wrappers?: readonly KeyPairWrapper[],
): string[] {
  const holders = wrappers?.map(({ publicKey }) => toHex(publicKey));
  return (group.get('keyRotationDueFor') ?? []).filter(
    // Somebody may have joined again.
    id => !group.get('members').includes(id) && (!holders || holders.includes(id)),
  );
}
