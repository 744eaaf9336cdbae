/** Writes and reads without the screens. */
import { DURATION } from '../../../src/core/constants';
import { getConversationController } from '../../../src/messaging/conversations/controller';
import { getLastMessagesByConversation } from '../../../src/messaging/conversations/load-messages';
import { whenHandled } from '../../../src/messaging/receiving/intake';
import { getNowWithNetworkOffset } from '../../../src/network/network-time';
import { getSwarmPollingInstance } from '../../../src/network/polling';
import { storeOnNode } from '../../../src/network/storage-calls';
import { getSwarmFor } from '../../../src/network/swarms';

export async function send(contactId: string, body: string): Promise<void> {
  const contact = await getConversationController().getOrCreateAndWait(contactId, 'private');
  await contact.sendMessage({ body });
}

/** The least that brings anything to a contact: one call to one node of its swarm. */
export async function storeBare(contactId: string, data: string): Promise<void> {
  const [node] = await getSwarmFor(contactId);
  if (!node) {
    throw new Error('The contact has no swarm');
  }
  await storeOnNode(node, {
    pubKey: contactId,
    ttl: String(DURATION.HOURS),
    timestamp: String(getNowWithNetworkOffset()),
    data,
    namespace: 0,
  });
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
