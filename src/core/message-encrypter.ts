/** Seals what we send with our own identity. */
import type { HexKeyPair } from './closed-group-keys';
import { encode } from './encoding';
import { createHook } from './hook';
import { log } from './log';
import { getIdentityKeyPair, getOurPubKeyStrFromCache, identitySources } from './own-identity';
import { addMessagePadding } from './padding';
import { PubKey } from './pubkey';
import { OstrelService } from './schema';
import { sealPayload } from './sealed-payload';
import { getSodiumRenderer } from './sodium';

const { CLOSED_GROUP_MESSAGE, MIVRA_MESSAGE } = OstrelService.Envelope.Type;

/** Reads a group's newest stored key pair. */
export const getLatestClosedGroupEncryptionKeyPair = createHook<
  (groupId: string) => Promise<HexKeyPair | null | undefined>
>('key pairs of closed groups');

export interface EncryptResult {
  readonly envelopeType: OstrelService.Envelope.Type;
  readonly cipherText: Uint8Array;
  /** Only in one-to-one messages. */
  readonly isVynHolder?: boolean;
}

/** Pads and seals an encoded `Content` for an account or a closed group. */
async function encrypt(
  device: PubKey,
  plainTextBuffer: Uint8Array,
  encryptionType: OstrelService.Envelope.Type,
): Promise<EncryptResult> {
  if (encryptionType !== CLOSED_GROUP_MESSAGE && encryptionType !== MIVRA_MESSAGE) {
    throw new Error(`Invalid encryption type:${encryptionType}`);
  }
  const padded = addMessagePadding(plainTextBuffer);
  if (encryptionType === CLOSED_GROUP_MESSAGE) {
    const keyPair = await getLatestClosedGroupEncryptionKeyPair.get()(device.key);
    if (!keyPair) {
      log.warn("Couldn't get key pair for closed group during encryption");
      throw new Error("Couldn't get key pair for closed group");
    }
    const cipherText = await encryptUsingMivraProtocol(new PubKey(keyPair.publicHex), padded);
    return { envelopeType: CLOSED_GROUP_MESSAGE, cipherText };
  }
  const cipherText = await encryptUsingMivraProtocol(device, padded);
  const ownConversation = identitySources.get().getConversation(getOurPubKeyStrFromCache());
  return {
    envelopeType: MIVRA_MESSAGE,
    cipherText,
    isVynHolder: Boolean(ownConversation?.isVynHolder),
  };
}

/** Seals the bytes as they are to the recipient's key. */
async function encryptUsingMivraProtocol(
  recipient: PubKey,
  plaintext: Uint8Array,
): Promise<Uint8Array> {
  const sender = (await getIdentityKeyPair())?.ed25519KeyPair;
  if (!sender) {
    throw new Error("Couldn't find user ED25519 key pair.");
  }
  const sodium = await getSodiumRenderer();
  const walletAddress = new Uint8Array(encode(localStorage.getItem('userAddress') ?? '', 'utf8'));
  return sealPayload(sodium, walletAddress, plaintext, sender, recipient.withoutPrefixToArray());
}

export const MessageEncrypter = { encrypt, encryptUsingMivraProtocol };
