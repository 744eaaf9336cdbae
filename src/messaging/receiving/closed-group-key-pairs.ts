/**
 * The key pairs that closed groups seal their messages to. A group's pair changes whenever members are removed; all are
 * kept, so that older messages can still be opened.
 */
import type { HexKeyPair } from '../../core/closed-group-keys';
import { Data } from '../../data/data';

/** Oldest first, as far as they were read. */
const cachedPairs = new Map<string, readonly HexKeyPair[]>();

/** Oldest first. */
export async function getAllCachedECKeyPair(groupId: string): Promise<readonly HexKeyPair[]> {
  const cached = cachedPairs.get(groupId);
  if (cached?.length) {
    return cached;
  }
  const stored = await Data.getAllEncryptionKeyPairsForGroup(groupId);
  cachedPairs.set(groupId, stored);
  return stored;
}

/** Gives false when the group has the pair already. */
export async function addKeyPairToCacheAndDBIfNeeded(
  groupId: string,
  keyPair: HexKeyPair,
): Promise<boolean> {
  const { publicHex, privateHex } = keyPair;
  const known = await getAllCachedECKeyPair(groupId);
  if (known.some(pair => pair.publicHex === publicHex && pair.privateHex === privateHex)) {
    return false;
  }
  await Data.addClosedGroupEncryptionKeyPair(groupId, keyPair);
  // Read anew: what else was stored meanwhile counts too.
  cachedPairs.delete(groupId);
  return true;
}

export async function innerRemoveAllClosedGroupEncryptionKeyPairs(groupId: string): Promise<void> {
  cachedPairs.delete(groupId);
  await Data.removeAllClosedGroupEncryptionKeyPairs(groupId);
}
