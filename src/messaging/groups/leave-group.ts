/** Leaves closed groups. Without its creator a group ends. */
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getSwarmPollingInstance } from '../../network/polling';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { getMessageQueue } from '../sending/message-queue';
import { ClosedGroupMemberLeftMessage } from '../sending/messages/closed-group-control';
import {
  addUpdateMessage,
  getLastChange,
  isIn,
  noteMemberChanges,
  stopReading,
} from './group-conversation';

/** Completes when the message that tells the others is on its way. */
export async function leaveClosedGroup(groupId: string): Promise<void> {
  const group = getConversationController().get(groupId);
  if (!group) {
    log.error('Cannot leave non-existing group');
    return;
  }
  if (group.get('left') || group.get('isKickedFromGroup')) {
    // We have no key any more to tell anybody.
    return;
  }
  const us = getOurPubKeyStrFromCache();
  const timestamp = getNowWithNetworkOffset();
  const notice = await addUpdateMessage(group, { leavingMembers: [us] }, us, timestamp);
  log.info(`We are leaving the group ${groupId}. Sending our leaving message.`);
  await getMessageQueue().sendToGroup(
    new ClosedGroupMemberLeftMessage({ timestamp, groupId, identifier: notice.id }),
  );
  // Only now: after a crash before, the others would still count on us, and we could not tell them any more.
  await noteLeft(group, timestamp);
}

async function noteLeft(group: ConversationModel, leftAt: number): Promise<void> {
  const us = getOurPubKeyStrFromCache();
  getSwarmPollingInstance().removePubkey(group.id);
  if (group.isAdmin(us)) {
    log.info('Admin left a closed group. We need to destroy it');
    group.set({ left: true, members: [], groupAdmins: [] });
  } else {
    group.set({ left: true, members: group.get('members').filter(id => id !== us) });
  }
  noteMemberChanges(group, [us], leftAt);
  await group.commit();
}

/** The swarm has that message, which was the last one to need the group's keys. A new invitation may have come meanwhile. */
export async function forgetLeftGroup(groupId: string, leftAt: number): Promise<void> {
  const group = getConversationController().get(groupId);
  if (group && isIn(group) && getLastChange(group, getOurPubKeyStrFromCache()) < leftAt) {
    // The program ended right after the message was stored. Nobody in the group would hear us any more.
    await noteLeft(group, leftAt);
  }
  // A group that was deleted has no conversation.
  if (group?.get('left') ?? true) {
    log.info(`Leaving message sent ${groupId}. Removing everything related to this group.`);
    await stopReading(groupId);
  }
}
