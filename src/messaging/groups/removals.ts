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
import { addKeyPairToCacheAndDBIfNeeded } from '../receiving/closed-group-key-pairs';
import { getMessageQueue } from '../sending/message-queue';
import { ClosedGroupRemovedMembersMessage } from '../sending/messages/closed-group-control';
import {
  generateAndSendNewEncryptionKeyPair,
  getPendingWrappers,
  type KeyPairWrapper,
  openOurWrapper,
} from './key-distribution';

/** They are no members any more. Whatever is written after this call is sealed to the new pair. */
export async function sendRemovedMembers(
  group: ConversationModel,
  removedMembers: readonly string[],
  identifier?: string,
): Promise<void> {
  const message = new ClosedGroupRemovedMembersMessage({
    groupId: group.id,
    timestamp: getNowWithNetworkOffset(),
    identifier,
    removedMembers,
  });
  await getMessageQueue().sendToGroup(message);
  if (group.isAdmin(getOurPubKeyStrFromCache())) {
    log.info(
      `Sending group update: A user was removed from ${group.id} and we are the admin. Generating and sending a new EncryptionKeyPair`,
    );
    await generateAndSendNewEncryptionKeyPair(group, group.get('members'));
  }
}

/** The swarm has the message that brings the new pair. */
export async function takeOverNewKeyPair(
  groupId: string,
  wrappers: readonly KeyPairWrapper[],
): Promise<void> {
  const keyPair = await openOurWrapper(groupId, wrappers);
  if (!keyPair) {
    return;
  }
  log.info(`KeyPairMessage for ClosedGroup ${groupId} is sent. Saving the new encryptionKeyPair.`);
  await addKeyPairToCacheAndDBIfNeeded(groupId, keyPair);
  const group = getConversationController().get(groupId);
  if (group?.get('keyRotationDueFor')?.length) {
    group.set({ keyRotationDueFor: findReaders(group, wrappers) });
    await group.commit();
  }
}

/** For the start: goes on with removals that a crash or a failure kept from being completed. */
export async function completeRemovals(): Promise<void> {
  for (const group of getConversationController().getConversations()) {
    if (group.get('keyRotationDueFor')?.length && !group.get('left')) {
      const stillReading = findReaders(group, await getPendingWrappers(group.id));
      if (stillReading.length > 0) {
        await sendRemovedMembers(group, stillReading);
      }
    }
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
