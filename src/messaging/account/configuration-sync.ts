/** Tells our other devices what we have: profile, contacts, secret groups and rooms. */
import { ECKeyPair } from '../../core/closed-group-keys';
import { DURATION } from '../../core/constants';
import { fromBase64ToArray, fromHexToArray, fromUInt8ArrayToBase64 } from '../../core/encoding';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { timeout } from '../../core/promises';
import { getCompleteUrlFromRoom } from '../../core/room-id';
import { OstrelService } from '../../core/schema';
import { Data } from '../../data/data';
import { Storage } from '../../data/item-store';
import { OpenGroupData } from '../../data/open-groups';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { getMessageQueue } from '../sending/message-queue';
import {
  ConfigurationMessage,
  ConfigurationMessageClosedGroup,
  ConfigurationMessageContact,
} from '../sending/messages/configuration-message';

const { Content } = OstrelService;

const SYNC_INTERVAL_MS = 2 * DURATION.DAYS;
const LONGEST_SEND_MS = 10 * DURATION.SECONDS;

const LAST_SYNCED_ITEM_ID = 'lastSyncedTimestamp';

/** Sends it when the last time is two days ago. */
export async function syncConfigurationIfNeeded(): Promise<void> {
  const now = Date.now();
  // A time in the future comes from a clock that was wrong.
  if (Math.abs(now - Storage.get(LAST_SYNCED_ITEM_ID, 0)) < SYNC_INTERVAL_MS) {
    return;
  }
  await sendConfiguration();
  await Storage.put(LAST_SYNCED_ITEM_ID, now);
}

/** Never fails. Gives false when it could not be sent, or not within ten seconds. */
export async function forceSyncConfigurationNowIfNeeded(
  waitForMessageSent = false,
): Promise<boolean> {
  try {
    await timeout(sendConfiguration(waitForMessageSent), LONGEST_SEND_MS);
    return true;
  } catch (error) {
    log.warn('Caught an error while sending our ConfigurationMessage:', error);
    return false;
  }
}

/** What this device sends comes back from its own swarm, when it may have changed again. */
const sentHere = new Set<string>();

export const wasSentHere = (configuration: OstrelService.ConfigurationMessage): boolean =>
  sentHere.delete(
    fromUInt8ArrayToBase64(Content.encode({ configurationMessage: configuration }).finish()),
  );

async function sendConfiguration(waitForMessageSent = false): Promise<void> {
  const message = await getCurrentConfigurationMessage();
  sentHere.add(fromUInt8ArrayToBase64(message.plainTextBuffer()));
  await new Promise<void>((resolve, reject) => {
    getMessageQueue()
      .sendSyncMessage(message, async () => resolve())
      .then(() => waitForMessageSent || resolve(), reject);
  });
}

/** What cannot be told is left out. Fails only while we have no name. */
async function getCurrentConfigurationMessage(): Promise<ConfigurationMessage> {
  const conversations = getConversationController()
    .getConversations()
    .filter(conversation => conversation.isActive());
  const us = getConversationController().get(getOurPubKeyStrFromCache());
  return new ConfigurationMessage({
    timestamp: Date.now(),
    activeOpenGroups: await collect(conversations, describeRoom),
    activeClosedGroups: await collect(conversations, describeClosedGroup),
    contacts: await collect(conversations, describeContact),
    displayName: us?.getMivraProfile()?.displayName ?? '',
    profilePicture: us?.get('avatarPointer'),
    profileKey: us && readProfileKey(us),
  });
}

async function collect<T>(
  conversations: readonly ConversationModel[],
  describe: (conversation: ConversationModel) => T | undefined | Promise<T | undefined>,
): Promise<T[]> {
  const descriptions = await Promise.all(
    conversations.map(async conversation => {
      try {
        return await describe(conversation);
      } catch (error) {
        log.warn(`${conversation.idForLogging()} is left out of our configuration:`, error);
        return undefined;
      }
    }),
  );
  return descriptions.filter(description => description !== undefined);
}

async function describeRoom(conversation: ConversationModel): Promise<string | undefined> {
  if (!conversation.isOpenGroupV2() || conversation.get('left')) {
    return undefined;
  }
  const room = await OpenGroupData.getV2OpenGroupRoom(conversation.id);
  return room ? getCompleteUrlFromRoom(room) : undefined;
}

async function describeClosedGroup(
  group: ConversationModel,
): Promise<ConfigurationMessageClosedGroup | undefined> {
  const { name, members, left, isKickedFromGroup } = group.attributes;
  const isOurs = group.isMediumGroup() && members.includes(getOurPubKeyStrFromCache());
  if (!isOurs || left || isKickedFromGroup || group.isBlocked() || !name) {
    return undefined;
  }
  const keyPair = await Data.getLatestClosedGroupEncryptionKeyPair(group.id);
  return keyPair
    ? new ConfigurationMessageClosedGroup({
        publicKey: group.id,
        name,
        encryptionKeyPair: ECKeyPair.fromHexKeyPair(keyPair),
        members,
        admins: group.getGroupAdmins(),
      })
    : undefined;
}

/** Blocked ones and ourselves included. */
function describeContact(contact: ConversationModel): ConfigurationMessageContact | undefined {
  const displayName = contact.getMivraProfile()?.displayName;
  return contact.isPrivate() && displayName
    ? new ConfigurationMessageContact({
        publicKey: contact.id,
        displayName,
        profilePictureURL: contact.get('avatarPointer'),
        profileKey: readProfileKey(contact),
        isApproved: contact.isApproved(),
        isBlocked: contact.isBlocked(),
        didApproveMe: contact.didApproveMe(),
      })
    : undefined;
}

/** Older records hold it in base64, and change when they are read. */
function readProfileKey(contact: ConversationModel): Uint8Array | undefined {
  const stored = contact.get('profileKey');
  if (!stored) {
    return undefined;
  }
  if (/^[0-9a-f]+$/i.test(stored)) {
    return fromHexToArray(stored);
  }
  const profileKey = fromBase64ToArray(stored);
  contact
    .setProfileKey(profileKey)
    .catch(error => log.error('A profile key keeps its old form:', error));
  return profileKey;
}
