/**
 * Sends numbered texts to a peer, with an account that lives in a folder: each start goes on where the last one was
 * killed. It ends when all are sent.
 */
import { readFile } from 'node:fs/promises';
import { toHex } from '../../src/core/encoding';
import { setLogOutput } from '../../src/core/log';
import { getOurPubKeyStrFromCache } from '../../src/core/own-identity';
import { pageGlobals } from '../../src/core/page-globals';
import { sleepFor, waitUntil } from '../../src/core/promises';
import { startUtilsWorker } from '../../src/core/worker/bridge';
import { channels, initData } from '../../src/data/channel';
import { getNumber, Storage, setLocalPubKey } from '../../src/data/item-store';
import { getPendingMessages } from '../../src/data/pending-messages';
import { initializeSql } from '../../src/main/database/start';
import { connectMessaging } from '../../src/messaging/connect';
import { getConversationController } from '../../src/messaging/conversations/controller';
import { conversationsSurroundings } from '../../src/messaging/conversations/surroundings';
import { resumeSending } from '../../src/messaging/sending/resume-sending';
import { httpClient } from '../../src/shell/http';
import { nodeHttpClient } from '../../src/shell/main/http-client';
import { fillPart } from './fill-part';
import * as connection from './page-connection';
import { createPeer } from './peer';
import { InProcessWorker } from './utils-worker';

const [, , configDir = '', networkFile = '', peerId = '', count = ''] = process.argv;

setLogOutput(() => {});
console.log = () => {};
const network = JSON.parse(await readFile(networkFile, 'utf8'));
Object.assign(globalThis, {
  i18n: (key: string) => key,
  networkType: 'mainnet',
  localStorage: { getItem: () => 'z'.repeat(97) },
});
pageGlobals.getSeedNodeList = () => network.seedNodes.mainnet;
initializeSql({ configDir, key: 'ab'.repeat(32) });
initData(connection);
httpClient.fill(nodeHttpClient);
startUtilsWorker.fill(() => new InProcessWorker());
connectMessaging(network);
fillPart(conversationsSurroundings, {
  isOnline: () => true,
  uploadFiles: async () => {
    await sleepFor(20);
    return { attachments: [], preview: [], quote: undefined };
  },
  forceSyncConfigurationNowIfNeeded: async () => {},
});
await Storage.fetch();
if (!getNumber()) {
  const { identity } = await createPeer();
  await Storage.put('identityKey', identity);
  await setLocalPubKey(toHex(identity.pubKey));
}
await getConversationController().load();
await resumeSending();

const conversation = await getConversationController().getOrCreateAndWait(peerId, 'private');
for (let next = await channels.getMessageCount(); next < Number(count); next += 1) {
  conversation.sendMessage({ body: `text ${next}` });
  while ((await channels.getMessageCount()) === next) {
    await sleepFor(1);
  }
}
await waitUntil(async () => {
  const unsent = await channels.getUnsentMessages(getOurPubKeyStrFromCache(), 0);
  return unsent.length === 0 && (await getPendingMessages()).length === 0;
}, 20_000);
process.exit();
