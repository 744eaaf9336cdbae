/** Puts our avatar on the file server, where our contacts fetch it. The server forgets it after some weeks. */
import { fromHexToArray, toHex } from '../../core/encoding';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { encryptProfile } from '../../core/profile-cipher';
import { OURS } from '../../core/turns';
import { PROFILE_IS_UNTOLD, Storage, setLastProfileUpdateTimestamp } from '../../data/item-store';
import { lastAvatarUploadTimestamp } from '../../data/items';
import { forceSyncConfigurationNowIfNeeded } from '../account/configuration-sync';
import { getDecryptedBlob } from '../attachments/decrypted-media';
import { uploadFileToFsV2 } from '../attachments/file-server';
import { IMAGE_UNKNOWN } from '../attachments/kinds';
import { processNewAttachment } from '../attachments/new-attachment';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';

const PROFILE_KEY_LENGTH = 32;
export const createProfileKey = () => crypto.getRandomValues(new Uint8Array(PROFILE_KEY_LENGTH));

interface Avatar {
  readonly picture: Uint8Array;
  readonly profileKey: Uint8Array;
}

let latestWish = 0;

/** The user wants another picture, or none: one that is still being uploaded must not come after it. */
export function overtakeUploads(): number {
  latestWish += 1;
  return latestWish;
}

/**
 * Without a new picture the present one is uploaded again, under its key: whoever has the key can go on reading. Fails
 * with a text for the user when the server does not take it; the present one stays then.
 */
export async function uploadOurAvatar(newPicture?: Uint8Array): Promise<void> {
  const us = getConversationController().get(getOurPubKeyStrFromCache());
  if (!us) {
    log.warn('ourConvo not found... This is not a valid case');
    return;
  }
  await (newPicture ? changeAvatar(us, newPicture) : renewUpload(us));
}

async function changeAvatar(us: ConversationModel, picture: Uint8Array): Promise<void> {
  const profileKey = createProfileKey();
  const wish = overtakeUploads();
  const avatarPointer = await upload({ picture, profileKey });
  if (!avatarPointer) {
    return;
  }
  if (wish !== latestWish) {
    log.info('The user has thought better of a picture that took a while');
    return;
  }
  const { path } = await processNewAttachment({ data: picture, contentType: IMAGE_UNKNOWN }, OURS);
  // Together: a pointer with another picture's key would leave our contacts without any.
  const changes = { avatarPointer, profileKey: toHex(profileKey) };
  await us.setAndStore(changes, () =>
    us.setMivraProfile({ displayName: us.getProfileName() ?? undefined, avatar: path }),
  );
  await Storage.put(lastAvatarUploadTimestamp, Date.now());
  await setLastProfileUpdateTimestamp(PROFILE_IS_UNTOLD);
  await forceSyncConfigurationNowIfNeeded(true);
}

async function renewUpload(us: ConversationModel): Promise<void> {
  const avatar = await readPresentAvatar(us);
  const avatarPointer = avatar && (await upload(avatar));
  // A device that slept may have heard meanwhile that there is another picture.
  if (avatarPointer && us.get('profileKey') === toHex(avatar.profileKey)) {
    us.set({ avatarPointer });
    await us.commit();
    await Storage.put(lastAvatarUploadTimestamp, Date.now());
    log.info(`Reuploading avatar finished at ${Date.now()}, newAttachmentPointer ${avatarPointer}`);
  }
}

/** Gives where our contacts find it, and nothing for one that is empty. */
async function upload({ picture, profileKey }: Avatar): Promise<string | undefined> {
  if (picture.length === 0) {
    log.warn('Could not read content of avatar ...');
    return undefined;
  }
  const file = await uploadFileToFsV2(await encryptProfile(picture, profileKey));
  if (!file) {
    throw new Error(i18n('avatarNotUploaded'));
  }
  return file.fileUrl;
}

async function readPresentAvatar(us: ConversationModel): Promise<Avatar | undefined> {
  const profileKey = us.get('profileKey');
  if (!profileKey) {
    log.info('our profileKey not found. Not reuploading our avatar');
    return undefined;
  }
  const path = us.getAvatarPath();
  if (!path) {
    log.warn('No attachment currently set for our convo.. Nothing to do.');
    return undefined;
  }
  const picture = await getDecryptedBlob(path, 'image/jpeg').catch(() => undefined);
  if (!picture) {
    log.warn('Could not decrypt avatar stored locally..');
    return undefined;
  }
  return {
    picture: new Uint8Array(await picture.arrayBuffer()),
    profileKey: fromHexToArray(profileKey),
  };
}
