/** Makes a closed group and invites its members. It works from the beginning: whoever is invited may write at once. */
import {
  generateClosedGroupPublicKey,
  generateCurve25519KeyPairWithoutPrefix,
} from '../../core/closed-group-keys';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache, isUsFromCache } from '../../core/own-identity';
import { PubKey } from '../../core/pubkey';
import { Data } from '../../data/data';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getSwarmPollingInstance } from '../../network/polling';
import { askToConfirm } from '../../state/confirmation';
import { getDraftForConversation } from '../../state/drafts';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import {
  openConversationWithMessages,
  watchForTurningAway,
} from '../conversations/open-conversation';
import { conversationsSurroundings } from '../conversations/surroundings';
import { addKeyPairToCacheAndDBIfNeeded } from '../receiving/closed-group-key-pairs';
import { getMessageQueue } from '../sending/message-queue';
import { addUpdateMessage, isIn, noteTold, updateOrCreateClosedGroup } from './group-conversation';
import { createInvitation } from './invitation';

/** Opens the new group, unless the user has turned elsewhere. Its members hear of it soon: offline that takes long. */
export async function createClosedGroup(
  groupName: string,
  chosenMembers: readonly string[],
): Promise<void> {
  const hasTurnedAway = watchForTurningAway();
  const groupId = await generateClosedGroupPublicKey();
  const keypair = await generateCurve25519KeyPairWithoutPrefix();
  if (!keypair) {
    throw new Error('Could not create encryption keypair for new closed group');
  }
  const us = getOurPubKeyStrFromCache();
  const activeAt = getNowWithNetworkOffset();
  const members = [...new Set([...chosenMembers, us])];
  await addKeyPairToCacheAndDBIfNeeded(groupId, keypair.toHexKeyPair());
  const group = await updateOrCreateClosedGroup({
    id: groupId,
    name: groupName,
    members,
    admins: [us],
    activeAt,
    untoldAdditions: members,
  });
  getSwarmPollingInstance().addGroupId(new PubKey(groupId));
  await group.setIsApproved(true);
  const diff = { newName: groupName, joiningMembers: members };
  const notice = await addUpdateMessage(group, diff, us, activeAt);

  inviteAtFirst(group, notice.id).catch(error =>
    log.error('The members of a new group are invited later:', error),
  );
  if (!hasTurnedAway()) {
    await openConversationWithMessages({ conversationKey: groupId });
  }
}

async function inviteAtFirst(group: ConversationModel, noticeId: string): Promise<void> {
  const areAllInvited = await inviteEverybody(group, noticeId);
  // For our other devices.
  await conversationsSurroundings.get().forceSyncConfigurationNowIfNeeded();
  // The user may have left it meanwhile.
  if (!areAllInvited && isIn(group)) {
    offerToInviteAgain(group, noticeId);
  }
}

/** Our own other devices, too. The notice tells how it went. Gives false when somebody could not be reached. */
async function inviteEverybody(group: ConversationModel, noticeId: string): Promise<boolean> {
  log.info(`Creating a new group and an encryptionKeyPair for group ${group.id}`);
  const members = group.get('members');
  const invitation = await createInvitation(group, {
    identifier: noticeId,
    timestamp: getNowWithNetworkOffset(),
  });
  const outcomes = await Promise.all(
    members.map(id => getMessageQueue().sendToPubKeyNonDurably(new PubKey(id), invitation)),
  );
  const invited = members.filter((_, index) => outcomes[index] !== false);
  await noteTold(group.id, 'untoldAdditions', invited);
  return invited.length === members.length;
}

/** Unless the user does, those who could not be reached are let in like later members. */
function offerToInviteAgain(group: ConversationModel, noticeId: string): void {
  askToConfirm({
    title: i18n('secretGroupInviteFailTitlePlural'),
    message: i18n('secretGroupInviteFailMessagePlural'),
    okText: i18n('secretGroupInviteOkText'),
    isUnasked: true,
    // It asks on until all of them are invited.
    closeAfterInput: false,
    onClickOk: async () => {
      if (await inviteEverybody(group, noticeId)) {
        askToConfirm({
          title: i18n('secretGroupInviteSuccessTitlePlural'),
          message: i18n('secretGroupInviteSuccessMessage'),
          hideCancel: true,
        });
      }
    },
    onClickCancel: () => deleteUnlessUsed(group, noticeId),
  });
}

/** A group of which nobody has heard would only be in the way, unless the user has written there meanwhile. */
async function deleteUnlessUsed(group: ConversationModel, noticeId: string): Promise<void> {
  const { members, untoldAdditions = [] } = group.attributes;
  const isKnown = !members.every(id => isUsFromCache(id) || untoldAdditions.includes(id));
  const hasDraft = getDraftForConversation(group.id).trim() !== '';
  if (isKnown || hasDraft || (await Data.getLastMessageIdInConversation(group.id)) !== noticeId) {
    return;
  }
  await getConversationController()
    .deleteContact(group.id)
    .catch(error => log.error('A group that nobody knows could not be deleted:', error));
}
