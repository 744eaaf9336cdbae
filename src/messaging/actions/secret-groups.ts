/** What screens do with secret groups. Whatever fails is told in a toast. */
import { VALIDATION } from '../../core/constants';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { ToastUtils } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { createClosedGroup } from '../groups/create-group';
import { initiateClosedGroupUpdate } from '../groups/update-group';

const { CLOSED_GROUP_SIZE_LIMIT, MAX_GROUP_NAME_LENGTH } = VALIDATION;

/** `members` are the others. Gives whether there is a group now; it is open then. */
export async function createSecretGroup(
  name: string,
  members: readonly string[],
): Promise<boolean> {
  if (name.length === 0) {
    ToastUtils.pushToastError('invalidGroupName', i18n('invalidGroupNameTooShort'));
  } else if (name.length > MAX_GROUP_NAME_LENGTH) {
    ToastUtils.pushToastError('invalidGroupName', i18n('invalidGroupNameTooLong'));
  } else if (members.length === 0) {
    ToastUtils.pushToastError('pickSecretGroupMember', i18n('pickSecretGroupMember'));
  } else if (members.length >= CLOSED_GROUP_SIZE_LIMIT) {
    // With us there would be one too many.
    ToastUtils.pushToastError('secretGroupMaxSize', i18n('secretGroupMaxSize'));
  } else {
    return tellFailure(createClosedGroup(name, members));
  }
  return false;
}

export async function renameSecretGroup(groupId: string, name: string): Promise<void> {
  const group = getConversationController().getOrThrow(groupId);
  if (name !== group.getName()) {
    await tellFailure(initiateClosedGroupUpdate(groupId, name, group.get('members')));
  }
}

/** Gives whether we are out. */
export function leaveSecretGroup(groupId: string): Promise<boolean> {
  return tellFailure(getConversationController().getOrThrow(groupId).leaveClosedGroup());
}

/** With them go those who left by themselves. */
export async function removeMembers(
  groupId: string,
  removedMembers: readonly string[],
): Promise<void> {
  const group = getConversationController().getOrThrow(groupId);
  if (!group.isAdmin(getOurPubKeyStrFromCache())) {
    log.warn('Skipping update of members, we are not the admin');
    return;
  }
  const { members, zombies } = group.attributes;
  const stayingMembers = members.filter(id => !removedMembers.includes(id));
  if (stayingMembers.length === members.length && zombies.length === 0) {
    log.info('skipping group update: no detected changes in group member list');
    return;
  }
  await changeMembers(group, stayingMembers);
}

export async function changeMembers(
  group: ConversationModel,
  members: readonly string[],
): Promise<void> {
  await tellFailure(initiateClosedGroupUpdate(group.id, group.getName() ?? '', members));
}

async function tellFailure(work: Promise<void>): Promise<boolean> {
  try {
    await work;
    return true;
  } catch (error) {
    log.error('A secret group could not be saved:', error);
    ToastUtils.pushToastError('secretGroupFailed', i18n('secretGroupFailed'));
    return false;
  }
}
