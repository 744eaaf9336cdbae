/** What a closed group's conversation holds, and the notices in it that tell of changes. */
import { isUsFromCache } from '../../core/own-identity';
import type { GroupUpdateRecord } from '../../data/message-record';
import { getSwarmPollingInstance } from '../../network/polling';
import { BlockedNumberController } from '../conversations/blocked-contacts';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import type { MessageModel } from '../conversations/message';
import { innerRemoveAllClosedGroupEncryptionKeyPairs } from '../receiving/closed-group-key-pairs';

export interface GroupDetails {
  readonly id: string;
  readonly name: string;
  /** Account ids, as in the lists below. */
  readonly members: readonly string[];
  readonly zombies: readonly string[];
  /** Without them the group keeps its own. */
  readonly admins?: readonly string[];
  /** Changes that were sent up to this time, in milliseconds, don't count any more. */
  readonly activeAt: number;
}

/** Only what changed is there. */
export interface GroupDiff {
  readonly newName?: string;
  readonly joiningMembers?: readonly string[];
  /** Who left by themselves. */
  readonly leavingMembers?: readonly string[];
  readonly kickedMembers?: readonly string[];
}

/** We are in the group from now on, also where we had left it. */
export async function updateOrCreateClosedGroup({
  id,
  name,
  members,
  zombies,
  admins,
  activeAt,
}: GroupDetails): Promise<ConversationModel> {
  const group = await getConversationController().getOrCreateAndWait(id, 'group');
  group.set({
    type: 'group',
    is_medium_group: true,
    name,
    members: [...members],
    zombies: [...zombies],
    ...(admins?.length && { groupAdmins: [...admins] }),
    left: false,
    isKickedFromGroup: false,
    active_at: activeAt,
    timestamp: activeAt,
    lastJoinedTimestamp: activeAt,
  });
  await BlockedNumberController.setGroupBlocked(id, false);
  await group.commit();
  return group;
}

/** Saves the conversation as well. */
export async function addUpdateMessage(
  group: ConversationModel,
  { newName, joiningMembers, leavingMembers, kickedMembers }: GroupDiff,
  sender: string,
  sentAt: number,
): Promise<MessageModel> {
  const group_update: GroupUpdateRecord = {
    ...(newName && { name: newName }),
    ...(joiningMembers && { joined: [...joiningMembers] }),
    ...(leavingMembers && { left: [...leavingMembers] }),
    ...(kickedMembers && { kicked: [...kickedMembers] }),
  };
  const notice = { group_update, sent_at: sentAt, expireTimer: 0 };
  return isUsFromCache(sender)
    ? group.addSingleOutgoingMessage(notice)
    : group.addSingleIncomingMessage({ ...notice, source: sender });
}

/** We read nothing more there. Does not save the conversation. */
export async function markGroupAsLeftOrKicked(
  group: ConversationModel,
  isKicked: boolean,
): Promise<void> {
  group.set(isKicked ? { isKickedFromGroup: true } : { left: true });
  getSwarmPollingInstance().removePubkey(group.id);
  await innerRemoveAllClosedGroupEncryptionKeyPairs(group.id);
}
