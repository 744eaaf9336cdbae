/**
 * Whoever has just joined knows the group from one invitation. Its writer had not heard yet of what others changed at the same
 * moment, and what is sealed to a key pair from before stays closed to whoever is new. So the creator's devices tell newcomers
 * once more how things stand, also where the device that let them in never came to invite them. Until that is on its way the
 * conversation keeps whom, so that a crash only delays it.
 */
import { DURATION, TTL_DEFAULT } from '../../core/constants';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache, isUsFromCache } from '../../core/own-identity';
import { allowOnlyOneAtATime } from '../../core/promises';
import { PubKey } from '../../core/pubkey';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { getMessageQueue } from '../sending/message-queue';
import { getLastChange, getTimeOfNews, isIn, whenUpToDate } from './group-conversation';
import { createInvitation } from './invitation';
import { mayGetKeyPair, noteGivenAlone, sendKeyPairTo } from './key-distribution';

interface HeardChange {
  readonly group: ConversationModel;
  readonly sentAt: number;
  /** Whoever sent it did not have the newest key pair. */
  readonly isSealedToOlder: boolean;
}

/** Those who may not have heard of the change: they joined after it, or may lack the key pair that opens it. */
export function findNewcomers({ group, sentAt, isSealedToOlder }: HeardChange): string[] {
  const joinedSince = isSealedToOlder ? sentAt - TTL_DEFAULT.TTL_MAX : sentAt;
  return group
    .get('members')
    .filter(id => !isUsFromCache(id) && getLastChange(group, id) >= joinedSince);
}

/** By group, how often somebody came to lack news in this run of the program. */
const demandCounts = new Map<string, number>();
const countDemands = ({ id }: ConversationModel): number => demandCounts.get(id) ?? 0;

/** Only the creator's devices tell them. Does not save the conversation. */
export function demandNews(group: ConversationModel, memberIds: readonly string[]): void {
  if (memberIds.length > 0 && group.isAdmin(getOurPubKeyStrFromCache())) {
    const { uninformed = [] } = group.attributes;
    group.set({ uninformed: [...new Set([...uninformed, ...memberIds])] });
    demandCounts.set(group.id, countDemands(group) + 1);
  }
}

/** For each who was told. A member can change a group as often as they like, and each time dozens of others may lack it. */
const PAUSE_MS = 15 * DURATION.SECONDS;

/** By group, when newcomers may be told again, by a clock that nobody sets. */
const nextTurns = new Map<string, number>();

/** Works in the background, once we know ourselves how things stand. Whoever is left out has their turn later. */
export function informNewcomers(group: ConversationModel): void {
  const isDue = performance.now() >= (nextTurns.get(group.id) ?? 0);
  if (!isDue || !isIn(group) || !group.get('uninformed')?.length) {
    return;
  }
  allowOnlyOneAtATime(`informNewcomers:${group.id}`, async () => {
    await whenUpToDate(group.id);
    // Behind what is on its way to the group: nobody gets a key pair alone that it does not have yet. Our own devices would
    // seal to it.
    await getMessageQueue()
      .getJobQueue(new PubKey(group.id))
      .add(() => informAll(group));
  }).catch(error =>
    log.error('Whoever joined a group lately may not know how things stand:', error),
  );
}

async function informAll(group: ConversationModel): Promise<void> {
  const { uninformed = [] } = group.attributes;
  nextTurns.set(group.id, performance.now() + uninformed.length * PAUSE_MS);
  const demandCount = countDemands(group);
  for (const id of uninformed) {
    const invitation = await createInvitation(group, { timestamp: getTimeOfNews(group, id) });
    if (isIn(group) && mayGetKeyPair(group, id)) {
      await getConversationController().getOrCreateAndWait(id, 'private');
      noteGivenAlone(invitation.keypair.toHexKeyPair(), [id]);
      await getMessageQueue().sendToPubKey(new PubKey(id), invitation);
      await sendKeyPairTo(group, id);
    }
  }
  // Should more have changed meanwhile, they hear of that the next time.
  if (countDemands(group) === demandCount) {
    group.set({ uninformed: [] });
    await group.commit();
  }
}

/** Whom another device of ours has let in. */
interface OwnAddition {
  readonly ids: readonly string[];
  readonly sentAt: number;
  /** By a clock that nobody sets. */
  readonly heardAt: number;
  /** Some were members before: by the former key pair they could read what was written while they were out. */
  readonly needsKeyPair: boolean;
}

/** By group, those of the last minute. */
const ownAdditions = new Map<string, readonly OwnAddition[]>();

export function noteOwnAddition({ id }: ConversationModel, addition: OwnAddition): void {
  ownAdditions.set(id, [...(ownAdditions.get(id) ?? []), addition]);
}

/** The device that let them in may have ended before it invited them. After a minute it is our turn. */
export async function takeOverInvitations(group: ConversationModel): Promise<void> {
  const additions = ownAdditions.get(group.id) ?? [];
  const due = additions.filter(it => performance.now() - it.heardAt > DURATION.MINUTES);
  for (const { ids, sentAt, needsKeyPair } of due) {
    const { newestKeyPairSentAt = 0, untoldAdditions = [] } = group.attributes;
    if (needsKeyPair && newestKeyPairSentAt < sentAt) {
      // The new pair never came. They get one as if we had let them in ourselves.
      group.set({ untoldAdditions: [...new Set([...untoldAdditions, ...ids])] });
    } else {
      demandNews(group, ids);
    }
  }
  if (due.length > 0) {
    ownAdditions.set(
      group.id,
      additions.filter(it => !due.includes(it)),
    );
    await group.commit();
  }
}

interface Additions {
  readonly ids: readonly string[];
  readonly sentAt: number;
}

/** By group and member, whom they let in last. */
const lastAdditions = new Map<string, Additions>();

/** Somebody has let others in. Does not save the conversation. */
export function noteAdditionsBy(
  group: ConversationModel,
  sender: string,
  ids: readonly string[],
  sentAt: number,
): void {
  if (!group.isAdmin(sender)) {
    lastAdditions.set(`${group.id} ${sender}`, { ids, sentAt });
    confirmAdditionsBy(group, [sender], getLastChange(group, sender));
  }
}

/**
 * Somebody was removed, or let in again, about when they let others in themselves. Who hears of these in another order takes
 * nothing from them, so the group hears of those others from the creator. Does not save the conversation.
 */
export function confirmAdditionsBy(
  group: ConversationModel,
  senders: readonly string[],
  changedAt: number,
): void {
  if (!group.isAdmin(getOurPubKeyStrFromCache())) {
    return;
  }
  const added = senders.flatMap(sender => {
    const { ids = [], sentAt = 0 } = lastAdditions.get(`${group.id} ${sender}`) ?? {};
    return Math.abs(sentAt - changedAt) < DURATION.MINUTES ? ids : [];
  });
  const { untoldAdditions = [], members } = group.attributes;
  const present = added.filter(id => members.includes(id));
  group.set({ untoldAdditions: [...new Set([...untoldAdditions, ...present])] });
}
