/** What somebody hears of a group who is let in: all that it is now. */
import { ECKeyPair } from '../../core/closed-group-keys';
import type { ConversationModel } from '../conversations/conversation';
import { ClosedGroupNewMessage } from '../sending/messages/closed-group-control';
import type { MessageParams } from '../sending/messages/message';
import { getNewestKeyPair } from './key-distribution';

export async function createInvitation(
  group: ConversationModel,
  common: MessageParams,
): Promise<ClosedGroupNewMessage> {
  const keyPair = await getNewestKeyPair(group.id);
  if (!keyPair) {
    throw new Error("Couldn't get key pair for closed group");
  }
  return new ClosedGroupNewMessage({
    ...common,
    groupId: group.id,
    name: group.get('name') ?? '',
    members: group.get('members'),
    admins: group.getGroupAdmins(),
    keypair: ECKeyPair.fromHexKeyPair(keyPair),
    expireTimer: group.get('expireTimer'),
  });
}
