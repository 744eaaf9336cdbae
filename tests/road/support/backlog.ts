/** A thousand texts that somebody sent while the program was off. */
import { ECKeyPair } from '../../../src/core/closed-group-keys';
import { getIdentityKeyPair } from '../../../src/core/own-identity';
import { removeMessagePadding } from '../../../src/core/padding';
import { OstrelService } from '../../../src/core/schema';
import { openSealedPayload } from '../../../src/core/sealed-payload';
import { saveMessage } from '../../../src/messaging/conversations/save-messages';
import { handleRequest, whenHandled } from '../../../src/messaging/receiving/intake';
import { createPeer, writeEnvelope } from '../../support/peer';

const COUNT = 1000;
const { Content, Envelope } = OstrelService;

const peer = createPeer();
let envelopes: Uint8Array[] = [];
let lastTime = Date.now() - 1e9;

async function getOurKeyPair(): Promise<ECKeyPair> {
  const identity = await getIdentityKeyPair();
  if (!identity) {
    throw new Error('There is no account');
  }
  return ECKeyPair.fromKeyPair(identity);
}

/** Messages of one sender and time would be the same one. */
export async function write(): Promise<void> {
  const ourKey = (await getOurKeyPair()).publicKeyData.subarray(1);
  envelopes = [];
  for (let number = 0; number < COUNT; number += 1) {
    lastTime += 1000;
    const dataMessage = { body: `Text ${number} of some words, as people write them` };
    const changes = { timestamp: lastTime };
    envelopes.push(await writeEnvelope(await peer, ourKey, { dataMessage }, changes));
  }
}

export async function receive(): Promise<void> {
  await Promise.all(
    envelopes.map((envelope, index) => handleRequest(envelope, {}, `${lastTime} ${index}`)),
  );
  await whenHandled();
}

/** No receiver can do with less. */
export async function openAndSave(): Promise<void> {
  const keyPair = await getOurKeyPair();
  const { id } = await peer;
  for (const envelope of envelopes) {
    const { content = new Uint8Array(), timestamp } = Envelope.decode(envelope);
    const { senderId, body } = await openSealedPayload(content, keyPair);
    const { dataMessage } = Content.decode(removeMessagePadding(body));
    await saveMessage({
      id: crypto.randomUUID(),
      conversationId: id,
      source: senderId,
      type: 'incoming',
      sent_at: timestamp,
      received_at: Date.now(),
      unread: 1,
      body: dataMessage?.body ?? '',
    });
  }
}
