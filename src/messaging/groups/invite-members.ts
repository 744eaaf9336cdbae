/** Lets new members into a group. */
import { ECKeyPair } from '../../core/closed-group-keys';
import { toHex } from '../../core/encoding';
import { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getConversationController } from '../conversations/controller';
import { getMessageQueue } from '../sending/message-queue';
import { ClosedGroupNewMessage } from '../sending/messages/closed-group-control';
import type { RawMessage } from '../sending/raw-message';
import { getNewestKeyPair } from './key-distribution';

/**
 * The group has heard of them by the message. Not before, so that the invitation tells what the group is by then. It has
 * the time of the message: should they have left or been removed since, neither counts.
 */
export async function inviteMembers({
  device: groupId,
  identifier,
  plainTextBuffer,
}: RawMessage): Promise<void> {
  const { dataMessage } = OstrelService.Content.decode(plainTextBuffer);
  const addedMembers = dataMessage?.closedGroupControlMessage?.members ?? [];
  const group = getConversationController().get(groupId);
  const keyPair = await getNewestKeyPair(groupId);
  // Somebody may have been removed again.
  const ids = addedMembers.map(toHex).filter(id => group?.get('members').includes(id));
  if (!group || !keyPair || ids.length === 0) {
    return;
  }
  const invitation = new ClosedGroupNewMessage({
    groupId,
    identifier,
    timestamp: dataMessage?.timestamp || getNowWithNetworkOffset(),
    name: group.get('name') ?? '',
    members: group.get('members'),
    admins: group.getGroupAdmins(),
    keypair: ECKeyPair.fromHexKeyPair(keyPair),
    expireTimer: group.get('expireTimer'),
  });
  await Promise.all(
    ids.map(async id => {
      await getConversationController().getOrCreateAndWait(id, 'private');
      await getMessageQueue().sendToPubKey(new PubKey(id), invitation);
    }),
  );
}
