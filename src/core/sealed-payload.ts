/**
 * The sealed payload, the one form in which content travels to an account or a closed group. Inside a sealed box lie,
 * without separators: the sender's wallet address, the body, the sender's Ed25519 public key and a signature. The
 * signature covers all before it and the recipient's key, so nobody can pass the message on as if it were for another.
 */
import { type Ed25519KeyPair, idOfPublicKey, withoutIdPrefix } from './account-keys';
import type { ECKeyPair } from './closed-group-keys';
import { pageGlobals } from './page-globals';
import { getSodiumRenderer, type Sodium } from './sodium';

const PUBLIC_KEY_LENGTH = 32;
const SIGNATURE_LENGTH = 64;

export interface OpenedPayload {
  readonly senderId: string;
  readonly walletAddress: string;
  /** The content of a message still has its padding. */
  readonly body: Uint8Array;
}

/** The payload has no length fields: both sides take the address to have this many bytes. */
export function getWalletAddressLength(): number {
  return pageGlobals.networkType === 'mainnet' ? 97 : 95;
}

/** The address must have that length. */
export async function sealPayload(
  walletAddress: Uint8Array,
  body: Uint8Array,
  sender: Ed25519KeyPair,
  recipientKey: Uint8Array,
): Promise<Uint8Array> {
  const sodium = await getSodiumRenderer();
  const senderAt = walletAddress.length + body.length;
  const signatureAt = senderAt + PUBLIC_KEY_LENGTH;
  const payload = new Uint8Array(signatureAt + SIGNATURE_LENGTH);
  payload.set(walletAddress);
  payload.set(body, walletAddress.length);
  payload.set(sender.publicKey, senderAt);
  // The recipient's key is only signed: the signature then takes its place.
  payload.set(recipientKey, signatureAt);
  const signed = payload.subarray(0, signatureAt + PUBLIC_KEY_LENGTH);
  payload.set(sodium.crypto_sign_detached(signed, sender.privateKey), signatureAt);
  return sodium.crypto_box_seal(payload, recipientKey);
}

/** Fails unless the box was sealed to the key pair and the signature is its sender's. */
export async function openSealedPayload(
  ciphertext: Uint8Array,
  keyPair: ECKeyPair,
  walletAddressLength = getWalletAddressLength(),
): Promise<OpenedPayload> {
  const sodium = await getSodiumRenderer();
  const recipientKey = withoutIdPrefix(keyPair.publicKeyData);
  const payload = sodium.crypto_box_seal_open(ciphertext, recipientKey, keyPair.privateKeyData);
  const signatureAt = payload.length - SIGNATURE_LENGTH;
  const senderAt = signatureAt - PUBLIC_KEY_LENGTH;
  if (senderAt <= 0) {
    throw new Error('Decryption failed.');
  }
  const senderKey = payload.subarray(senderAt, signatureAt);
  const signature = payload.slice(signatureAt);
  payload.set(recipientKey, signatureAt);
  const signed = payload.subarray(0, signatureAt + PUBLIC_KEY_LENGTH);
  if (!sodium.crypto_sign_verify_detached(signature, signed, senderKey)) {
    throw new Error('Invalid message signature.');
  }
  const bodyAt = Math.min(walletAddressLength, senderAt);
  return {
    senderId: senderIdOf(sodium, senderKey),
    walletAddress: new TextDecoder().decode(payload.subarray(0, bodyAt)),
    body: payload.subarray(bodyAt, senderAt),
  };
}

function senderIdOf(sodium: Sodium, ed25519PublicKey: Uint8Array): string {
  let x25519PublicKey: Uint8Array;
  try {
    x25519PublicKey = sodium.crypto_sign_ed25519_pk_to_curve25519(ed25519PublicKey);
  } catch (error) {
    // A key outside the main subgroup can carry a signature that verifies.
    throw new Error('Decryption failed.', { cause: error });
  }
  return idOfPublicKey(x25519PublicKey);
}
