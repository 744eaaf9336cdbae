/**
 * The key pairs that closed groups seal their messages to. A group's pair changes whenever members are removed; all are
 * kept, so that older messages can still be opened.
 */
import type { HexKeyPair } from '../../core/closed-group-keys';
import { Data } from '../../data/data';
import type { ConversationModel } from '../conversations/conversation';
import type { ReceivedEnvelope } from './envelope';

/** Oldest first, as far as they were read. */
const cachedPairs = new Map<string, readonly HexKeyPair[]>();

/** Oldest first. One that became the newest again is stored several times, and counts once. */
export async function getAllCachedECKeyPair(groupId: string): Promise<readonly HexKeyPair[]> {
  const cached = cachedPairs.get(groupId);
  if (cached?.length) {
    return cached;
  }
  const pairs = new Map<string, HexKeyPair>();
  for (const pair of await Data.getAllEncryptionKeyPairsForGroup(groupId)) {
    const name = `${pair.publicHex} ${pair.privateHex}`;
    pairs.delete(name);
    pairs.set(name, pair);
  }
  cachedPairs.set(groupId, [...pairs.values()]);
  return [...pairs.values()];
}

export async function hasKeyPair(
  groupId: string,
  { publicHex, privateHex }: HexKeyPair,
): Promise<boolean> {
  const known = await getAllCachedECKeyPair(groupId);
  return known.some(pair => pair.publicHex === publicHex && pair.privateHex === privateHex);
}

/** Gives false when the group has the pair already. With the last one that was added we seal what we write. */
export async function addKeyPairToCacheAndDBIfNeeded(
  groupId: string,
  keyPair: HexKeyPair,
): Promise<boolean> {
  if (await hasKeyPair(groupId, keyPair)) {
    return false;
  }
  await Data.addClosedGroupEncryptionKeyPair(groupId, keyPair);
  // Read anew: what else was stored meanwhile counts too.
  cachedPairs.delete(groupId);
  return true;
}

/** For a pair that somebody sent: one that comes late does not take the place of a newer one. Gives whether it is new. */
export async function addReceivedKeyPair(
  group: ConversationModel,
  keyPair: HexKeyPair,
  sentAt: number,
): Promise<boolean> {
  const newest = (await getAllCachedECKeyPair(group.id)).at(-1);
  const isNew = await addKeyPairToCacheAndDBIfNeeded(group.id, keyPair);
  const isOlder = sentAt < (group.get('newestKeyPairSentAt') ?? 0);
  if (isNew && newest && isOlder) {
    await Data.addClosedGroupEncryptionKeyPair(group.id, newest);
    cachedPairs.delete(group.id);
  } else if (isNew) {
    group.set({ newestKeyPairSentAt: sentAt });
    await group.commit();
  }
  return isNew;
}

/**
 * For a pair that we have already, and that comes through the group. If it is our newest, it has the time by which all others
 * know it: not that at which we took a pair of ours for sent, nor that of an invitation.
 */
export async function confirmKeyPair(
  group: ConversationModel,
  keyPair: HexKeyPair,
  sentAt: number,
): Promise<void> {
  if (await isNewest(group.id, keyPair.publicHex)) {
    group.set({ newestKeyPairSentAt: sentAt });
    await group.commit();
  } else {
    await makeNewest(group, keyPair, sentAt);
  }
}

/**
 * For a pair that we have already, and that the creator now calls the newest. One that another device of theirs took for
 * that may have come in between: all that we write would be sealed to it.
 */
export async function makeNewest(
  group: ConversationModel,
  keyPair: HexKeyPair,
  sentAt: number,
): Promise<void> {
  if (sentAt < (group.get('newestKeyPairSentAt') ?? 0)) {
    return;
  }
  if (!(await isNewest(group.id, keyPair.publicHex))) {
    await Data.addClosedGroupEncryptionKeyPair(group.id, keyPair);
    cachedPairs.delete(group.id);
  }
  group.set({ newestKeyPairSentAt: sentAt });
  await group.commit();
}

/** Nobody who was removed has the newest pair, nor one that is still on its way. */
export async function isSealedToNewest(
  { sealedTo }: ReceivedEnvelope,
  group: ConversationModel,
): Promise<boolean> {
  // Once we are out of the group it has no pair either.
  if (!sealedTo) {
    return false;
  }
  // In this order: a pair is stored before it is due no more.
  return !group.get('keyRotationDueFor')?.length && (await isNewest(group.id, sealedTo));
}

export async function isNewest(groupId: string, publicHex: string | undefined): Promise<boolean> {
  return (await getAllCachedECKeyPair(groupId)).at(-1)?.publicHex === publicHex;
}

export async function innerRemoveAllClosedGroupEncryptionKeyPairs(groupId: string): Promise<void> {
  cachedPairs.delete(groupId);
  await Data.removeAllClosedGroupEncryptionKeyPairs(groupId);
}
