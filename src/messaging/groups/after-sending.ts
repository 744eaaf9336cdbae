/** What follows once a message of ours is in a group's swarm, also when it was written before the last restart. */
import { toHex } from '../../core/encoding';
import { OstrelService } from '../../core/schema';
import type { SendingSurroundings } from '../sending/surroundings';
import { noteNameTold, noteTold } from './group-conversation';
import { inviteMembers } from './invite-members';
import { forgetLeftGroup } from './leave-group';
import { takeOverNewKeyPair } from './removals';

const { CLOSED_GROUP_MESSAGE } = OstrelService.Envelope.Type;
const { Type } = OstrelService.DataMessage.ClosedGroupControlMessage;

export const handleMessageFinished: SendingSurroundings['handleMessageFinished'] = async (
  message,
  isSent,
) => {
  const { device, encryption, plainTextBuffer } = message;
  if (!isSent || encryption !== CLOSED_GROUP_MESSAGE) {
    return;
  }
  const { dataMessage } = OstrelService.Content.decode(plainTextBuffer);
  const update = dataMessage?.closedGroupControlMessage;
  if (update?.type === Type.ENCRYPTION_KEY_PAIR) {
    await takeOverNewKeyPair(device, update.wrappers, dataMessage?.timestamp ?? 0);
  } else if (update?.type === Type.MEMBERS_ADDED) {
    // First: should nobody be able to read the invitation, the group need not hear of them again and again.
    await noteTold(device, 'untoldAdditions', update.members.map(toHex));
    await inviteMembers(message);
  } else if (update?.type === Type.MEMBERS_REMOVED) {
    await noteTold(device, 'untoldRemovals', update.members.map(toHex));
  } else if (update?.type === Type.NAME_CHANGE) {
    await noteNameTold(device, update.name);
  } else if (update?.type === Type.MEMBER_LEFT) {
    await forgetLeftGroup(device, dataMessage?.timestamp ?? 0);
  }
};
