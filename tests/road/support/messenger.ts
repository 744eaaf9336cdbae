/** What the screens and the start-up will do, before there are any. */
import { Storage } from '../../../src/data/item-store';
import { getConversationController } from '../../../src/messaging/conversations/controller';
import { getLastMessagesByConversation } from '../../../src/messaging/conversations/load-messages';
import { conversationsSurroundings } from '../../../src/messaging/conversations/surroundings';
import { queueAllCached, whenHandled } from '../../../src/messaging/receiving/intake';
import { getMessageQueue } from '../../../src/messaging/sending/message-queue';
import { getSwarmPollingInstance } from '../../../src/network/polling';
import { fillPart } from '../../support/fill-part';

export async function loadConversations(): Promise<void> {
  await new Promise<void>(ready => Storage.onready(ready));
  const conversations = getConversationController();
  await (conversations.loadPromise() ?? conversations.load());
}

/** From now on messages come, and those that waited to be sent go. */
export async function connect(): Promise<void> {
  await loadConversations();
  fillPart(conversationsSurroundings, {
    isOnline: () => true,
    uploadFiles: async () => ({ attachments: [], preview: [], quote: undefined }),
    addNotification: () => {},
    clearByConversationID: () => {},
    clearByMessageId: () => {},
    forceSyncConfigurationNowIfNeeded: async () => {},
  });
  getMessageQueue();
  await queueAllCached();
  await getSwarmPollingInstance().start();
}

export async function send(contactId: string, body: string): Promise<void> {
  const contact = await getConversationController().getOrCreateAndWait(contactId, 'private');
  await contact.sendMessage({ body });
}

/** Oldest first, each with its sender. What waits on the network is fetched before. */
export async function readTexts(contactId: string): Promise<{ from?: string; body?: string }[]> {
  await getSwarmPollingInstance().pollForAllKeys();
  await whenHandled();
  const messages = await getLastMessagesByConversation(contactId, 1000);
  return messages
    .filter(message => message.get('body'))
    .map(message => ({ from: message.get('source'), body: message.get('body') }))
    .reverse();
}
