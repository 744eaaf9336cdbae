/** An account of our own in plain Node: its database is real, and so is all of the page's code above it. */
import { toHex } from '../../src/core/encoding';
import { identitySources } from '../../src/core/own-identity';
import { startUtilsWorker } from '../../src/core/worker/bridge';
import { initData } from '../../src/data/channel';
import { Data } from '../../src/data/data';
import { Storage, saveWalletAddress } from '../../src/data/item-store';
import { getConversationController } from '../../src/messaging/conversations/controller';
import { getConversationUnsafe } from '../../src/messaging/conversations/registry';
import { openTestDatabase, type TestDatabase } from './database';
import { createPeer, type Peer } from './peer';
import { InProcessWorker } from './utils-worker';

export interface TestAccount extends Peer {
  readonly database: TestDatabase;
}

/** Another device, when somebody is given who has an account. */
export async function openTestAccount(given?: Peer): Promise<TestAccount> {
  const peer = given ?? (await createPeer());
  const database = openTestDatabase();
  initData();
  Object.assign(globalThis, {
    networkType: 'mainnet',
    // Texts are their keys, unless the test has brought real ones.
    i18n: Object.assign(globalThis.i18n ?? ((key: string) => key), { getLocale: () => 'en' }),
  });
  startUtilsWorker.fill(() => new InProcessWorker());
  identitySources.fill({
    getItemById: async () => ({ value: peer.identity }),
    getNumber: () => toHex(peer.identity.pubKey),
    getSetting: Storage.get,
    getConversation: id => getConversationUnsafe(id)?.attributes,
    getLatestClosedGroupEncryptionKeyPair: Data.getLatestClosedGroupEncryptionKeyPair,
  });
  await Storage.fetch();
  await saveWalletAddress('z'.repeat(97));
  getConversationController().reset();
  await getConversationController().load();
  return { ...peer, database };
}
