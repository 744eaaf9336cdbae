/** Makes the account of a page as registration leaves it, before there are screens for it. */
import { mivraGenerateKeyPair } from '../../../src/core/account-keys';
import { fromHexToArray, toHex } from '../../../src/core/encoding';
import { mnDecode } from '../../../src/core/recovery-phrase';
import { createWallet } from '../../../src/core/wallet';
import { Data } from '../../../src/data/data';
import {
  Storage,
  saveRecoveryPhrase,
  setLocalPubKey,
  setSignInByLinking,
  setSignWithRecoveryPhrase,
} from '../../../src/data/item-store';
import { hasSyncedInitialConfigurationItem } from '../../../src/data/items';
import { Registration } from '../../../src/data/registration';
import { getConversationController } from '../../../src/messaging/conversations/controller';

/** Gives the account's id. */
export async function register(displayName: string): Promise<string> {
  await new Promise<void>(ready => Storage.onready(ready));
  const { recoveryPhrase, address } = await createWallet('mainnet');
  const identity = await mivraGenerateKeyPair(fromHexToArray(mnDecode(recoveryPhrase)));
  const id = toHex(identity.pubKey);
  localStorage.setItem('userAddress', address);
  await setSignInByLinking(false);
  await Storage.put('identityKey', identity);
  await Storage.put('read-receipt-setting', false);
  await Storage.put('typing-indicators-setting', false);
  await Storage.put('prune-setting', true);
  await setLocalPubKey(id);
  await saveRecoveryPhrase(recoveryPhrase);
  await Storage.put('primaryDevicePubKey', id);

  const conversations = getConversationController();
  await (conversations.loadPromise() ?? conversations.load());
  const ourselves = await conversations.getOrCreateAndWait(id, 'private');
  await ourselves.setMivraProfile({ displayName });
  await ourselves.setIsApproved(true);
  await ourselves.setDidApproveMe(true);
  await ourselves.commit();
  await Registration.markDone();
  await Data.createOrUpdateItem({
    id: hasSyncedInitialConfigurationItem,
    value: true,
    timestamp: Date.now(),
  });
  await setSignWithRecoveryPhrase(false);
  return id;
}
