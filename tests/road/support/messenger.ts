/** Writes and reads without the screens. */
import { getConversationController } from '../../../src/messaging/conversations/controller';
import { getLastMessagesByConversation } from '../../../src/messaging/conversations/load-messages';
import { whenHandled } from '../../../src/messaging/receiving/intake';
import { getSwarmPollingInstance } from '../../../src/network/polling';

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
