/** Leaves closed groups. Without its creator a group ends. */
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getSwarmPollingInstance } from '../../network/polling';
import { getConversationController } from '../conversations/controller';
import { getMessageQueue } from '../sending/message-queue';
import { ClosedGroupMemberLeftMessage } from '../sending/messages/closed-group-control';
import { addUpdateMessage, noteMemberChanges, stopReading } from './group-conversation';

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
  getSwarmPollingInstance().removePubkey(groupId);
  if (group.isAdmin(us)) {
    log.info('Admin left a closed group. We need to destroy it');
    group.set({ left: true, members: [], groupAdmins: [] });
  } else {
    group.set({ left: true, members: group.get('members').filter(id => id !== us) });
  }
  noteMemberChanges(group, [us], timestamp);
  await group.commit();
}

/** The swarm has that message, which was the last one to need the group's keys. */
export async function forgetLeftGroup(groupId: string): Promise<void> {
  // A new invitation may have come meanwhile. A group that was deleted has no conversation.
  if (getConversationController().get(groupId)?.get('left') ?? true) {
    log.info(`Leaving message sent ${groupId}. Removing everything related to this group.`);
    await stopReading(groupId);
  }
}
