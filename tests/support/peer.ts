/** Somebody else on the network, as far as a receiver can see them: by their envelopes. */
import { type IdentityKeyPair, mivraGenerateKeyPair } from '../../src/core/account-keys';
import { fromUInt8ArrayToBase64, toHex } from '../../src/core/encoding';
import { addMessagePadding } from '../../src/core/padding';
import { OstrelService } from '../../src/core/schema';
import { sealPayload } from '../../src/core/sealed-payload';
import { signXeddsa } from '../../src/core/worker/xeddsa';

const { Content, Envelope } = OstrelService;

const PEER_WALLET_ADDRESS = 'w'.repeat(97);

export interface Peer {
  readonly id: string;
  readonly identity: IdentityKeyPair;
}

export const makeIdentity = () => mivraGenerateKeyPair(crypto.getRandomValues(new Uint8Array(32)));

export async function createPeer(): Promise<Peer> {
  const identity = await makeIdentity();
  return { id: toHex(identity.pubKey), identity };
}

/** Ready for the receiver's door. Bytes in place of the content are sealed as they are. */
export async function writeEnvelope(
  { identity }: Peer,
  /** The X25519 key of an account or a closed group. */
  recipientKey: Uint8Array,
  content: OstrelService.Content.Properties | Uint8Array,
  changes: Partial<OstrelService.Envelope.Properties> = {},
): Promise<Uint8Array> {
  const body =
    content instanceof Uint8Array ? content : addMessagePadding(Content.encode(content).finish());
  return Envelope.encode({
    type: Envelope.Type.MIVRA_MESSAGE,
    timestamp: Date.now(),
    content: await sealPayload(
      new TextEncoder().encode(PEER_WALLET_ADDRESS),
      body,
      identity.ed25519KeyPair,
      recipientKey,
    ),
    ...changes,
  }).finish();
}

/** As a room's server gives it to its members. */
export async function writeRoomMessage(
  { id, identity }: Peer,
  body: string,
  timestamp: number,
  others?: OstrelService.DataMessage.Properties,
): Promise<{ public_key: string; timestamp: number; data: string; signature: string }> {
  const dataMessage = { ...others, body, timestamp };
  const data = addMessagePadding(Content.encode({ dataMessage }).finish());
  return {
    public_key: id,
    timestamp,
    data: fromUInt8ArrayToBase64(data),
    signature: fromUInt8ArrayToBase64(await signXeddsa(identity.privKey, data)),
  };
}
