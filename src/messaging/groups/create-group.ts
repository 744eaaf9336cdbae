/** Makes a closed group and invites its members. The group works once everybody is invited. */
import {
  type ECKeyPair,
  generateClosedGroupPublicKey,
  generateCurve25519KeyPairWithoutPrefix,
} from '../../core/closed-group-keys';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { PubKey } from '../../core/pubkey';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getSwarmPollingInstance } from '../../network/polling';
import { askToConfirm } from '../../state/confirmation';
import { openConversationWithMessages } from '../conversations/open-conversation';
import { conversationsSurroundings } from '../conversations/surroundings';
import { addKeyPairToCacheAndDBIfNeeded } from '../receiving/closed-group-key-pairs';
import { getMessageQueue } from '../sending/message-queue';
import { ClosedGroupNewMessage } from '../sending/messages/closed-group-control';
import { addUpdateMessage, updateOrCreateClosedGroup } from './group-conversation';

interface Invitation {
  readonly groupId: string;
  readonly name: string;
  readonly members: readonly string[];
  readonly admins: readonly string[];
  readonly keypair: ECKeyPair;
  /** The id of the notice that tells how the invitations went. */
  readonly identifier: string;
}

/** Opens the new group in the end. */
export async function createClosedGroup(
  groupName: string,
  members: readonly string[],
): Promise<void> {
  const groupId = await generateClosedGroupPublicKey();
  const keypair = await generateCurve25519KeyPairWithoutPrefix();
  if (!keypair) {
    throw new Error('Could not create encryption keypair for new closed group');
  }
  const us = getOurPubKeyStrFromCache();
  const activeAt = getNowWithNetworkOffset();
  const details = {
    name: groupName,
    members: [...new Set([...members, us])],
    admins: [us],
  };
  const group = await updateOrCreateClosedGroup({ ...details, id: groupId, activeAt });
  await group.setIsApproved(true);
  const diff = { newName: groupName, joiningMembers: details.members };
  const notice = await addUpdateMessage(group, diff, us, activeAt);

  await sendToGroupMembers({ ...details, groupId, keypair, identifier: notice.id });
  // For our other devices. A group without keys is not in it.
  await conversationsSurroundings.get().forceSyncConfigurationNowIfNeeded();
  await openConversationWithMessages({ conversationKey: groupId });
}

/** Invites everybody, our own other devices too. Offers to try again when somebody could not be reached. */
async function sendToGroupMembers(invitation: Invitation, isRetry = false): Promise<void> {
  const { groupId, members, keypair } = invitation;
  log.info(`Creating a new group and an encryptionKeyPair for group ${groupId}`);
  const outcomes = await Promise.all(members.map(member => invite(member, invitation)));
  if (outcomes.includes(false)) {
    askToConfirm({
      title: i18n('secretGroupInviteFailTitlePlural'),
      message: i18n('secretGroupInviteFailMessagePlural'),
      okText: i18n('secretGroupInviteOkText'),
      // What comes of it takes the dialog's place.
      closeAfterInput: false,
      onClickOk: () => sendToGroupMembers(invitation, true),
    });
    return;
  }
  await addKeyPairToCacheAndDBIfNeeded(groupId, keypair.toHexKeyPair());
  getSwarmPollingInstance().addGroupId(new PubKey(groupId));
  if (isRetry) {
    askToConfirm({
      title: i18n('secretGroupInviteSuccessTitlePlural'),
      message: i18n('secretGroupInviteSuccessMessage'),
      hideCancel: true,
    });
  }
}

/** Gives false when the invitation did not go out. */
async function invite(member: string, invitation: Invitation): Promise<number | false> {
  return getMessageQueue().sendToPubKeyNonDurably(
    new PubKey(member),
    new ClosedGroupNewMessage({
      ...invitation,
      timestamp: getNowWithNetworkOffset(),
      expireTimer: 0,
    }),
  );
}
