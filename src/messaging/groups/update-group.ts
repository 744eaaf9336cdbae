/** What the user changes in a closed group on this device. */
import { ECKeyPair } from '../../core/closed-group-keys';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { PubKey } from '../../core/pubkey';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { getMessageQueue } from '../sending/message-queue';
import {
  ClosedGroupAddedMembersMessage,
  ClosedGroupNameChangeMessage,
  ClosedGroupNewMessage,
} from '../sending/messages/closed-group-control';
import { addUpdateMessage, type GroupDiff, updateOrCreateClosedGroup } from './group-conversation';
import { getNewestKeyPair } from './key-distribution';
import { sendRemovedMembers } from './removals';

/** `members` are all that the group shall have. Completes when the changes are on their way. */
export async function initiateClosedGroupUpdate(
  groupId: string,
  groupName: string,
  members: readonly string[],
): Promise<void> {
  const group = await getConversationController().getOrCreateAndWait(groupId, 'group');
  if (!group.isMediumGroup()) {
    throw new Error('Legacy group are not supported anymore.');
  }
  const keyPair = await getNewestKeyPair(groupId);
  if (!keyPair) {
    throw new Error("Couldn't get key pair for closed group");
  }
  const { newName, joiningMembers, leavingMembers } = buildGroupDiff(group, groupName, members);
  if (leavingMembers) {
    assertRemovable(group, leavingMembers);
    if (group.isAdmin(getOurPubKeyStrFromCache())) {
      const alreadyDue = group.get('keyRotationDueFor') ?? [];
      group.set({ keyRotationDueFor: [...new Set([...alreadyDue, ...leavingMembers])] });
    }
  }
  await updateOrCreateClosedGroup({
    id: groupId,
    name: groupName,
    members,
    zombies: group.get('zombies').filter(id => members.includes(id)),
    activeAt: getNowWithNetworkOffset(),
  });

  if (newName) {
    const identifier = await addNotice(group, { newName });
    await getMessageQueue().sendToGroup(
      new ClosedGroupNameChangeMessage({ ...describe(group), identifier, name: newName }),
    );
  }
  if (joiningMembers) {
    const identifier = await addNotice(group, { joiningMembers });
    await sendAddedMembers(group, joiningMembers, ECKeyPair.fromHexKeyPair(keyPair), identifier);
  }
  if (leavingMembers) {
    const identifier = await addNotice(group, { kickedMembers: leavingMembers });
    await sendRemovedMembers(group, leavingMembers, identifier);
  }
}

/** Those who left by themselves count as members until they are taken off the list. */
function buildGroupDiff(
  group: ConversationModel,
  newName: string,
  newMembers: readonly string[],
): GroupDiff {
  const oldMembers = [...new Set([...group.get('members'), ...group.get('zombies')])];
  const joiningMembers = [...new Set(newMembers)].filter(id => !oldMembers.includes(id));
  const leavingMembers = oldMembers.filter(id => !newMembers.includes(id));
  return {
    ...(newName !== group.get('name') && { newName }),
    ...(joiningMembers.length > 0 && { joiningMembers }),
    ...(leavingMembers.length > 0 && { leavingMembers }),
  };
}

function assertRemovable(group: ConversationModel, removedMembers: readonly string[]): void {
  if (removedMembers.includes(getOurPubKeyStrFromCache())) {
    throw new Error('Cannot remove members and leave the group at the same time');
  }
  const [creator] = group.getGroupAdmins();
  if (creator && removedMembers.includes(creator)) {
    throw new Error("Can't remove admin from closed group without removing everyone.");
  }
}

/** Gives its id: the message that brings the change to the others tells there how it went. */
async function addNotice(group: ConversationModel, diff: GroupDiff): Promise<string> {
  const us = getOurPubKeyStrFromCache();
  return (await addUpdateMessage(group, diff, us, getNowWithNetworkOffset())).id;
}

const describe = ({ id }: ConversationModel) => ({
  groupId: id,
  timestamp: getNowWithNetworkOffset(),
});

async function sendAddedMembers(
  group: ConversationModel,
  addedMembers: readonly string[],
  keypair: ECKeyPair,
  identifier: string,
): Promise<void> {
  await getMessageQueue().sendToGroup(
    new ClosedGroupAddedMembersMessage({ ...describe(group), identifier, addedMembers }),
  );
  const invitation = new ClosedGroupNewMessage({
    ...describe(group),
    identifier,
    name: group.get('name') ?? '',
    members: group.get('members'),
    admins: group.getGroupAdmins(),
    keypair,
    expireTimer: group.get('expireTimer'),
  });
  await Promise.all(
    addedMembers.map(async id => {
      await getConversationController().getOrCreateAndWait(id, 'private');
      await getMessageQueue().sendToPubKey(new PubKey(id), invitation);
    }),
  );
}
