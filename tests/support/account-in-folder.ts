/** An account that lives in a folder, in a program without a window: for tests that kill it. */
import { toHex } from '../../src/core/encoding';
import { setLogOutput } from '../../src/core/log';
import type { NetworkFile } from '../../src/core/network-file';
import { startUtilsWorker } from '../../src/core/worker/bridge';
import { initData } from '../../src/data/channel';
import { getNumber, Storage, saveWalletAddress, setLocalPubKey } from '../../src/data/item-store';
import { initializeSql } from '../../src/main/database/start';
import { connectMessaging } from '../../src/messaging/connect';
import { getConversationController } from '../../src/messaging/conversations/controller';
import * as connection from './page-connection';
import { createPeer } from './peer';
import { InProcessWorker } from './utils-worker';

export const DATABASE_KEY = 'ab'.repeat(32);

/** The first start makes the account, as the given one if there is one. */
export async function openAccountIn(
  configDir: string,
  network: NetworkFile,
  getIdentity = async () => (await createPeer()).identity,
): Promise<void> {
  setLogOutput(() => {});
  console.log = () => {};
  Object.assign(globalThis, {
    i18n: Object.assign((key: string) => key, { getLocale: () => 'en' }),
    networkType: 'mainnet',
  });
  initializeSql({ configDir, key: DATABASE_KEY });
  initData(connection);
  startUtilsWorker.fill(() => new InProcessWorker());
  connectMessaging(network);
  await Storage.fetch();
  if (!getNumber()) {
    const identity = await getIdentity();
    await Storage.put('identityKey', identity);
    await setLocalPubKey(toHex(identity.pubKey));
    await saveWalletAddress('z'.repeat(97));
  }
  await getConversationController().load();
}
