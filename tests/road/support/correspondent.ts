/** A user before there are screens: sends and receives texts with the page's own modules. */

import { ECKeyPair } from '../../../src/core/closed-group-keys';
import { fromUInt8ArrayToBase64 } from '../../../src/core/encoding';
import { MessageEncrypter } from '../../../src/core/message-encrypter';
import { getIdentityKeyPair } from '../../../src/core/own-identity';
import { removeMessagePadding } from '../../../src/core/padding';
import { PubKey } from '../../../src/core/pubkey';
import { OstrelService } from '../../../src/core/schema';
import { openSealedPayload } from '../../../src/core/sealed-payload';
import { Storage } from '../../../src/data/item-store';
import { getNowWithNetworkOffset } from '../../../src/network/network-time';
import { getSwarmPollingInstance } from '../../../src/network/polling';
import { storeOnNode } from '../../../src/network/storage-calls';
import { networkSurroundings } from '../../../src/network/surroundings';
import { getSwarmFor } from '../../../src/network/swarms';
import { fillPart } from '../../support/fill-part';

const { Content, Envelope, WebSocketMessage } = OstrelService;

/** "sender: text" for each message that arrived. */
export const received: string[] = [];

export async function sendText(recipientId: string, text: string): Promise<void> {
  const timestamp = getNowWithNetworkOffset();
  const content = Content.encode({ dataMessage: { body: text } }).finish();
  const { envelopeType, cipherText } = await MessageEncrypter.encrypt(
    new PubKey(recipientId),
    content,
    Envelope.Type.MIVRA_MESSAGE,
  );
  const envelope = Envelope.encode({ type: envelopeType, timestamp, content: cipherText }).finish();
  const wrapped = WebSocketMessage.encode({
    type: WebSocketMessage.Type.REQUEST,
    request: { body: envelope },
  }).finish();
  const [node] = await getSwarmFor(recipientId);
  const hash =
    node &&
    (await storeOnNode(node, {
      pubKey: recipientId,
      ttl: '3600000',
      timestamp: String(timestamp),
      data: fromUInt8ArrayToBase64(wrapped),
      isSyncMessage: false,
      namespace: 0,
    }));
  if (!hash) {
    throw new Error('No node took the message');
  }
}

/** `keep` stands for the receiver's cache: until it has settled, the message may still be lost. */
export async function receiveTexts(keep: () => Promise<void> = async () => {}): Promise<void> {
  await new Promise<void>(ready => Storage.onready(ready));
  fillPart(networkSurroundings, { conversations: { get: () => undefined, getAll: () => [] } });
  fillPart(networkSurroundings, {
    handleRequest: async envelope => {
      received.push(await open(envelope as Uint8Array));
      await keep();
    },
  });
  await getSwarmPollingInstance().start();
}

async function open(envelope: Uint8Array): Promise<string> {
  const identity = await getIdentityKeyPair();
  const { senderId, body } = await openSealedPayload(
    Envelope.decode(envelope).content as Uint8Array,
    ECKeyPair.fromKeyPair(identity as NonNullable<typeof identity>),
  );
  return `${senderId}: ${Content.decode(removeMessagePadding(body)).dataMessage?.body}`;
}
