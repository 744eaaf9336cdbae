/**
 * Sends numbered texts to a peer, with an account that lives in a folder: each start goes on where the last one was
 * killed. It ends when all are sent.
 */
import { readFile } from 'node:fs/promises';
import { getOurPubKeyStrFromCache } from '../../src/core/own-identity';
import { pageGlobals } from '../../src/core/page-globals';
import { sleepFor } from '../../src/core/promises';
import { channels } from '../../src/data/channel';
import { getPendingMessages } from '../../src/data/pending-messages';
import { getConversationController } from '../../src/messaging/conversations/controller';
import { conversationsSurroundings } from '../../src/messaging/conversations/surroundings';
import { resumeSending } from '../../src/messaging/sending/resume-sending';
import { httpClient } from '../../src/shell/http';
import { nodeHttpClient } from '../../src/shell/main/http-client';
import { openAccountIn } from './account-in-folder';
import { fillPart } from './fill-part';

const [, , configDir = '', networkFile = '', peerId = '', count = ''] = process.argv;

const network = JSON.parse(await readFile(networkFile, 'utf8'));
pageGlobals.getSeedNodeList = () => network.seedNodes.mainnet;
httpClient.fill(nodeHttpClient);
await openAccountIn(configDir, network);
fillPart(conversationsSurroundings, {
  isOnline: () => true,
  forceSyncConfigurationNowIfNeeded: async () => {},
  handleCachedEnvelopesOf: async () => {},
});
await resumeSending();

const conversation = await getConversationController().getOrCreateAndWait(peerId, 'private');
for (let next = await channels.getMessageCount(); next < Number(count); next += 1) {
  conversation.sendMessage({ body: `text ${next}` });
  while ((await channels.getMessageCount()) === next) {
    await sleepFor(1);
  }
}
const hasUnsent = async () =>
  (await channels.getUnsentMessages(getOurPubKeyStrFromCache(), 0)).length > 0 ||
  (await getPendingMessages()).length > 0;
while (await hasUnsent()) {
  await sleepFor(50);
}
process.exit();
