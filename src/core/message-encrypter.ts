/** Seals what we send with our own identity. */
import { log } from './log';
import { getIdentityKeyPair, getOurPubKeyStrFromCache, identitySources } from './own-identity';
import { addMessagePadding } from './padding';
import { PubKey } from './pubkey';
import { OstrelService } from './schema';
import { getWalletAddressLength } from './sealed-payload';
import { callUtilsWorker } from './worker/bridge';
import { spare } from './worker/transfer';

const { CLOSED_GROUP_MESSAGE, MIVRA_MESSAGE } = OstrelService.Envelope.Type;

export interface EncryptResult {
  readonly envelopeType: OstrelService.Envelope.Type;
  readonly cipherText: Uint8Array;
  /** Only in one-to-one messages. */
  readonly isVynHolder?: boolean;
  /** The public part of a closed group's key pair. */
  readonly sealedTo?: string;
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
  const padded = spare(addMessagePadding(plainTextBuffer));
  if (encryptionType === CLOSED_GROUP_MESSAGE) {
    const keyPair = await identitySources.get().getLatestClosedGroupEncryptionKeyPair(device.key);
    if (!keyPair) {
      log.warn("Couldn't get key pair for closed group during encryption");
      throw new Error("Couldn't get key pair for closed group");
    }
    const cipherText = await encryptUsingMivraProtocol(new PubKey(keyPair.publicHex), padded);
    return { envelopeType: CLOSED_GROUP_MESSAGE, cipherText, sealedTo: keyPair.publicHex };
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
  const recipientKey = recipient.withoutPrefixToArray();
  return callUtilsWorker('sealPayload', readWalletAddress(), plaintext, sender, recipientKey);
}

/** With an address of another length nobody could read the message. */
function readWalletAddress(): Uint8Array {
  const stored = identitySources.get().getSetting('userAddress') ?? '';
  const address = new TextEncoder().encode(String(stored));
  const expected = getWalletAddressLength();
  if (address.length !== expected) {
    throw new Error(
      `Can't seal with a wallet address of ${address.length} bytes instead of ${expected}`,
    );
  }
  return address;
}

export const MessageEncrypter = { encrypt, encryptUsingMivraProtocol };
