/** Writes and reads without the screens. */
import { ECKeyPair, type HexKeyPair } from '../../../src/core/closed-group-keys';
import { DURATION } from '../../../src/core/constants';
import { fromBase64ToArray } from '../../../src/core/encoding';
import { removeMessagePadding } from '../../../src/core/padding';
import { OstrelService } from '../../../src/core/schema';
import { openSealedPayload } from '../../../src/core/sealed-payload';
import { getConversationController } from '../../../src/messaging/conversations/controller';
import { getLastMessagesByConversation } from '../../../src/messaging/conversations/load-messages';
import { Notifications } from '../../../src/messaging/desktop-notifications';
import { whenHandled } from '../../../src/messaging/receiving/intake';
import * as rooms from '../../../src/messaging/rooms/join-room';
import { getNowWithNetworkOffset } from '../../../src/network/network-time';
import { getSwarmPollingInstance } from '../../../src/network/polling';
import { retrieveNextMessages, storeOnNode } from '../../../src/network/storage-calls';
import { getSwarmFor } from '../../../src/network/swarms';

const { Content, Envelope, WebSocketMessage } = OstrelService;

/** Closed groups have one to themselves. */
const GROUP_NAMESPACE = -10;

/** We and they have accepted each other. Names by id; ours does no harm. */
export async function meet(names: Readonly<Record<string, string>>): Promise<void> {
  for (const [id, displayName] of Object.entries(names)) {
    const contact = await getConversationController().getOrCreateAndWait(id, 'private');
    contact.set({ active_at: Date.now(), isApproved: true, didApproveMe: true });
    await contact.setMivraProfile({ displayName });
  }
}

export async function send(contactId: string, body: string): Promise<void> {
  const contact = await getConversationController().getOrCreateAndWait(contactId, 'private');
  await contact.sendMessage({ body });
}

/** As when a message comes. Nobody is told of it while the window has the focus. */
export async function notifyOf(contactId: string, message: string): Promise<void> {
  const title = getConversationController().getOrThrow(contactId).getTitle();
  Notifications.enable();
  Notifications.addNotification({
    conversationId: contactId,
    messageId: 'some',
    title,
    message,
    iconUrl: 'images/mivra/mivra_logo.png',
    isExpiringMessage: false,
    messageSentAt: Date.now(),
  });
}

export async function joinRoom(address: string): Promise<void> {
  if (!(await rooms.joinOpenGroupV2WithUIEvents(address))) {
    throw new Error(`We did not get into ${address}`);
  }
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

/** What a group's swarm holds for whoever has the keys, in the group or not. What they don't open is null. */
export async function readWithKeys(
  groupId: string,
  keyPairs: readonly HexKeyPair[],
): Promise<(string | null)[]> {
  const [node] = await getSwarmFor(groupId);
  const messages = node ? await retrieveNextMessages(node, '', groupId, GROUP_NAMESPACE) : [];
  return Promise.all(
    messages.map(async ({ data }) => {
      const { request } = WebSocketMessage.decode(fromBase64ToArray(data));
      const { content } = Envelope.decode(request?.body as Uint8Array);
      const attempts = keyPairs.map(keyPair =>
        openSealedPayload(content as Uint8Array, ECKeyPair.fromHexKeyPair(keyPair)),
      );
      const opened = await Promise.any(attempts).catch(() => null);
      return opened && (Content.decode(removeMessagePadding(opened.body)).dataMessage?.body ?? '');
    }),
  );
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
