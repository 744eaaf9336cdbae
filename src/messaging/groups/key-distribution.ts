/**
 * Hands a closed group's key pairs to its members, each sealed to the member alone. Whoever is removed gets no further
 * one. A new pair is on its way as long as its message is among the pending ones, so that it outlives a restart; only
 * then, when the others have it, we use it ourselves.
 */
import {
  ECKeyPair,
  generateCurve25519KeyPairWithoutPrefix,
  type HexKeyPair,
  isUsable,
} from '../../core/closed-group-keys';
import { DURATION } from '../../core/constants';
import { toHex } from '../../core/encoding';
import { log } from '../../core/log';
import { MessageEncrypter } from '../../core/message-encrypter';
import { getIdentityKeyPair, getOurPubKeyStrFromCache } from '../../core/own-identity';
import { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import { openSealedPayload } from '../../core/sealed-payload';
import { Data } from '../../data/data';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { getMessageQueue } from '../sending/message-queue';
import {
  ClosedGroupEncryptionPairMessage,
  ClosedGroupEncryptionPairReplyMessage,
} from '../sending/messages/closed-group-control';
import { getLastChange, getTimeOfNews, whenUpToDate } from './group-conversation';

const { Content, KeyPair } = OstrelService;
const { ENCRYPTION_KEY_PAIR, MEMBERS_ADDED, MEMBERS_REMOVED } =
  OstrelService.DataMessage.ClosedGroupControlMessage.Type;

export type KeyPairWrapper = OstrelService.DataMessage.ClosedGroupControlMessage.KeyPairWrapper;

/** Whoever can't get one is left out. Anybody may have added an id that nothing can be sealed to. */
export async function buildEncryptionKeyPairWrappers(
  targetMembers: readonly string[],
  { publicKeyData, privateKeyData }: ECKeyPair,
): Promise<KeyPairWrapper[]> {
  const content = KeyPair.encode({
    publicKey: publicKeyData,
    privateKey: privateKeyData,
  }).finish();
  const wrappers = await Promise.all(
    targetMembers.map(async id => {
      try {
        const member = new PubKey(id);
        const encryptedKeyPair = await MessageEncrypter.encryptUsingMivraProtocol(member, content);
        return { publicKey: member.toArray(), encryptedKeyPair };
      } catch (error) {
        log.error(`${id} gets no key pair:`, error);
        return undefined;
      }
    }),
  );
  return wrappers.filter(wrapper => wrapper !== undefined);
}

/** The members that a pair was made for. */
export const getHolders = (wrappers: readonly KeyPairWrapper[]): string[] =>
  wrappers.map(({ publicKey }) => toHex(publicKey));

/** By a key pair's public part, who got it alone from this device. */
const givenAlone = new Map<string, readonly string[]>();

export function noteGivenAlone({ publicHex }: HexKeyPair, memberIds: readonly string[]): void {
  givenAlone.set(publicHex, [...new Set([...(givenAlone.get(publicHex) ?? []), ...memberIds])]);
}

/** Also those who came after it was made, as far as this device knows. */
export const getAllHolders = (
  { publicHex }: HexKeyPair,
  wrappers: readonly KeyPairWrapper[],
): string[] => [...new Set([...getHolders(wrappers), ...(givenAlone.get(publicHex) ?? [])])];

/** Gives nothing, and says why, when there is no pair for us. */
export async function openOurWrapper(
  groupId: string,
  wrappers: readonly KeyPairWrapper[],
): Promise<HexKeyPair | undefined> {
  const identity = await getIdentityKeyPair();
  if (!identity) {
    log.warn("Couldn't find user X25519 key pair.");
    return undefined;
  }
  const ourId = getOurPubKeyStrFromCache();
  const ours = wrappers.find(({ publicKey }) => toHex(publicKey) === ourId);
  if (!ours) {
    log.warn(`Couldn't find our wrapper in the encryption keypairs wrappers for group ${groupId}`);
    return undefined;
  }
  try {
    const { body } = await openSealedPayload(
      ours.encryptedKeyPair,
      ECKeyPair.fromKeyPair(identity),
    );
    const { publicKey, privateKey } = KeyPair.decode(body);
    const keyPair = new ECKeyPair(publicKey, privateKey);
    if (await isUsable(keyPair)) {
      return keyPair.toHexKeyPair();
    }
    log.warn("Couldn't parse closed group encryption key pair.");
  } catch (error) {
    log.warn("Couldn't decrypt closed group encryption key pair.", error);
  }
  return undefined;
}

/** For all members. What is sent to the group after it is sealed to the new pair. */
export async function createKeyPairMessage(
  group: ConversationModel,
): Promise<ClosedGroupEncryptionPairMessage> {
  const keyPair = await generateCurve25519KeyPairWithoutPrefix();
  if (!keyPair) {
    throw new Error('createKeyPairMessage: failed to generate new keypair');
  }
  return new ClosedGroupEncryptionPairMessage({
    groupId: group.id,
    timestamp: getNowWithNetworkOffset(),
    encryptedKeyPairs: await buildEncryptionKeyPairWrappers(group.get('members'), keyPair),
  });
}

/** Of the newest pair that is on its way to the group. */
export async function getPendingWrappers(
  groupId: string,
): Promise<readonly KeyPairWrapper[] | undefined> {
  const pending = await getPendingChanges(groupId);
  return pending.findLast(({ type }) => type === ENCRYPTION_KEY_PAIR)?.wrappers;
}

/** What is on its way to the group, oldest first. */
export async function getPendingChanges(
  groupId: string,
): Promise<OstrelService.DataMessage.ClosedGroupControlMessage[]> {
  const pending = await getMessageQueue().pendingMessageCache.getForDevice(new PubKey(groupId));
  return pending.flatMap(({ plainTextBuffer }) => readControlMessage(plainTextBuffer) ?? []);
}

/** Who came, or who was removed, without a message on its way that tells the others. It may have been undone since. */
export async function findUntold(
  group: ConversationModel,
  kind: 'untoldAdditions' | 'untoldRemovals',
): Promise<string[]> {
  const haveCome = kind === 'untoldAdditions';
  const type = haveCome ? MEMBERS_ADDED : MEMBERS_REMOVED;
  const pending = (await getPendingChanges(group.id)).filter(change => change.type === type);
  const onTheirWay = pending.flatMap(({ members }) => members.map(toHex));
  return (group.get(kind) ?? []).filter(
    id => group.get('members').includes(id) === haveCome && !onTheirWay.includes(id),
  );
}

export const readControlMessage = (plainText: Uint8Array) =>
  Content.decode(plainText).dataMessage?.closedGroupControlMessage;

/** Whether a pair that is new to us was made by this device: it may come back before we know that the swarm has it. */
export async function wasMadeHere(
  groupId: string,
  wrappers: readonly KeyPairWrapper[],
): Promise<boolean> {
  // Sealed twice, the same pair gives other bytes: one wrapper tells.
  const [first] = wrappers.map(({ encryptedKeyPair }) => toHex(encryptedKeyPair));
  const pending = (await getPendingChanges(groupId)).flatMap(change => change.wrappers);
  return pending.some(({ encryptedKeyPair }) => toHex(encryptedKeyPair) === first);
}

/** The one that is on its way to the members, else the latest that they have. */
export async function getNewestKeyPair(groupId: string): Promise<HexKeyPair | undefined> {
  const wrappers = await getPendingWrappers(groupId);
  const pending = wrappers && (await openOurWrapper(groupId, wrappers));
  return pending ?? (await Data.getLatestClosedGroupEncryptionKeyPair(groupId)) ?? undefined;
}

/** By group, member and pair, when they last got it from here. */
const lastHelp = new Map<string, number>();

/**
 * Sends the newest pair to a member who lacked it at `sentAt`: they wrote with an older one, or it was not made for them. A
 * swarm forgets the message with a new pair after two weeks. Whoever was away longer, as a device of ours may have been,
 * could read nothing any more, and whoever was removed could read what they write.
 */
export function helpWithOldKeyPair(groupId: string, memberId: string, sentAt: number): void {
  const group = getConversationController().get(groupId);
  const isMember = group?.get('members').includes(memberId);
  if (!group?.isAdmin(getOurPubKeyStrFromCache()) || !isMember || isLeftOut(group, memberId)) {
    return;
  }
  // What is from long ago comes after we were away ourselves, and our newest pair may be an old one, too.
  const isRecent = getNowWithNetworkOffset() - sentAt < DURATION.HOURS;
  // Once a day is enough: the new pair may have reached them right after that.
  const key = `${groupId} ${memberId} ${group.get('newestKeyPairSentAt')}`;
  const isDue = Date.now() - (lastHelp.get(key) ?? 0) > DURATION.DAYS;
  if (isRecent && isDue) {
    lastHelp.set(key, Date.now());
    sendLatestKeyPairToUsers(groupId, [memberId]);
  }
}

/** Whom another device of ours left out of the newest pair, that one may have removed. Whoever joined since got it. */
export function isLeftOut(group: ConversationModel, memberId: string): boolean {
  const { leftOutOfKeyPair = [], newestKeyPairSentAt = 0 } = group.attributes;
  return (
    leftOutOfKeyPair.includes(memberId) && getLastChange(group, memberId) <= newestKeyPairSentAt
  );
}

/**
 * For those who are members still once we know how things stand. Works in the background, behind what is on its way to the
 * group: nobody gets a pair alone that the group does not have yet. Our own devices would seal to it.
 */
export function sendLatestKeyPairToUsers(groupId: string, targetUsers: readonly string[]): void {
  const queue = getMessageQueue().getJobQueue(new PubKey(groupId));
  whenUpToDate(groupId)
    .then(() => queue.add(() => sendToMembers(groupId, targetUsers)))
    .catch(error => log.error('Somebody in a group lacks its key pair:', error));
}

async function sendToMembers(groupId: string, targetUsers: readonly string[]): Promise<void> {
  const group = getConversationController().get(groupId);
  if (group) {
    await Promise.all(targetUsers.map(id => sendKeyPairTo(group, id)));
  }
}

/** Ask once you have the pair: whoever was removed before it was made must not get it, and is known to be by then. */
export const mayGetKeyPair = (group: ConversationModel, memberId: string): boolean =>
  group.get('members').includes(memberId) && !isLeftOut(group, memberId);

/** The latest pair that the group has, to one member alone. */
export async function sendKeyPairTo(group: ConversationModel, memberId: string): Promise<void> {
  const keyPair = await Data.getLatestClosedGroupEncryptionKeyPair(group.id);
  if (!keyPair) {
    log.info('We do not have the keypair ourself, so dropping this message.');
    return;
  }
  if (!mayGetKeyPair(group, memberId)) {
    return;
  }
  log.info(`Sending latest closed group encryption key pair to: ${memberId}`);
  await getConversationController().getOrCreateAndWait(memberId, 'private');
  const encryptedKeyPairs = await buildEncryptionKeyPairWrappers(
    [memberId],
    ECKeyPair.fromHexKeyPair(keyPair),
  );
  if (encryptedKeyPairs.length === 0) {
    return;
  }
  // When the group got it, or they came: who gets several, from different devices, then finds the newest as all others do.
  const timestamp = Math.max(group.get('newestKeyPairSentAt') ?? 0, getTimeOfNews(group, memberId));
  noteGivenAlone(keyPair, [memberId]);
  await getMessageQueue().sendToPubKey(
    new PubKey(memberId),
    new ClosedGroupEncryptionPairReplyMessage({ groupId: group.id, timestamp, encryptedKeyPairs }),
  );
}
