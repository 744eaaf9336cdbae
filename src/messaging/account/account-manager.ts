/** Makes an account from its recovery phrase. The same phrase gives the same account everywhere; no server is asked. */
import { type IdentityKeyPair, mivraGenerateKeyPair } from '../../core/account-keys';
import { fromHexToArray, toHex } from '../../core/encoding';
import { eventBus } from '../../core/events';
import { forgetIdentityKeyPair, getOurPubKeyStrFromCache } from '../../core/own-identity';
import { MN_DEFAULT_WORDSET, mnDecode } from '../../core/recovery-phrase';
import { ATTACHMENT_KEY_ITEM_ID } from '../../data/attachment-key';
import { getNumber, Storage, saveRecoveryPhrase, setLocalPubKey } from '../../data/item-store';
import { Registration } from '../../data/registration';
import { settings } from '../../data/settings';
import { userChanged } from '../../state/user';
import { getConversationController } from '../conversations/controller';

const SEED_HEX_LENGTH = 64;

/** What an earlier account may have left. Without the last one the inbox makes a new key for files. */
const ITEMS_OF_AN_ACCOUNT = [
  'identityKey',
  'password',
  'registrationId',
  'number_id',
  'device_name',
  'userAgent',
  settings.readReceipts.id,
  settings.typingIndicators.id,
  'regionCode',
  ATTACHMENT_KEY_ITEM_ID,
];

/** Fails with a text for the user when the phrase is none. */
export async function generateKeypair(
  recoveryPhrase: string,
  language = MN_DEFAULT_WORDSET,
): Promise<IdentityKeyPair> {
  const seed = mnDecode(recoveryPhrase, language).slice(0, SEED_HEX_LENGTH);
  return mivraGenerateKeyPair(fromHexToArray(seed));
}

/** Nothing is undone if it fails: the caller wipes all data, before and then. */
export async function registerSingleDevice(
  recoveryPhrase: string,
  language: string,
  displayName: string,
): Promise<void> {
  if (!recoveryPhrase) {
    throw new Error('Mivra always needs a mnemonic. Either generated or given by the user');
  }
  if (!displayName) {
    throw new Error('We always needs a profileName');
  }
  if (!language) {
    throw new Error('We always needs a mnemonicLanguage');
  }
  const identityKeyPair = await generateKeypair(recoveryPhrase, language);
  await createAccount(identityKeyPair);
  await saveRecoveryPhrase(recoveryPhrase);
  await registrationDone(toHex(identityKeyPair.pubKey), displayName);
}

async function createAccount(identityKeyPair: IdentityKeyPair): Promise<void> {
  await Promise.all(ITEMS_OF_AN_ACCOUNT.map(Storage.remove));
  await Storage.put('identityKey', identityKeyPair);
  forgetIdentityKeyPair();
  await settings.readReceipts.set(false);
  await settings.typingIndicators.set(false);
  await settings.roomPruning.set(true);
  await setLocalPubKey(toHex(identityKeyPair.pubKey));
}

/** A record of it that cannot be read is left out. The phrase gives it anew. */
export async function completeIdentity(recoveryPhrase: string): Promise<void> {
  if (!getNumber() || !Storage.get('identityKey')) {
    const identityKeyPair = await generateKeypair(recoveryPhrase);
    await Storage.put('identityKey', identityKeyPair);
    await setLocalPubKey(toHex(identityKeyPair.pubKey));
  }
}

async function registrationDone(ourPubkey: string, displayName: string): Promise<void> {
  await Storage.put('primaryDevicePubKey', ourPubkey);
  const ourselves = await getConversationController().getOrCreateAndWait(ourPubkey, 'private');
  await ourselves.setMivraProfile({ displayName });
  await ourselves.setIsApproved(true);
  await ourselves.setDidApproveMe(true);
  await ourselves.commit();
  globalThis.inboxStore?.dispatch(userChanged({ ourNumber: getOurPubKeyStrFromCache() }));
  await Registration.markDone();
  eventBus.peek()?.trigger('registration_done');
}
