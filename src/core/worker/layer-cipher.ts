/**
 * The cipher of onion layers, of the replies that come back through them, and of a room server's token challenge:
 * X25519, HKDF-SHA-256 and AES-256-GCM. A ciphertext is the nonce (12 bytes), the encrypted text and the tag (16).
 */
import { concatUInt8Array } from '../concat-bytes';
import { fromHexToArray } from '../encoding';
import { getSodiumRenderer, type Sodium } from '../sodium';

const KEY_LENGTH = 32;
const NONCE_LENGTH = 12;
const TAG_LENGTH = 16;
/** By how much a ciphertext is longer than its plaintext. */
export const LAYER_OVERHEAD = NONCE_LENGTH + TAG_LENGTH;
const INFO_LABEL = new TextEncoder().encode('mivra-layer-v1');

export interface EncryptionContext {
  readonly ciphertext: Uint8Array;
  readonly symmetricKey: Uint8Array;
  /** The public half: with it the recipient derives the symmetric key. */
  readonly ephemeralKey: Uint8Array;
}

/** What a layer is made with; each serves one layer only. */
export interface LayerSecrets {
  readonly ephemeralPrivateKey: Uint8Array;
  readonly nonce: Uint8Array;
}

export function drawLayerSecrets(): LayerSecrets {
  return {
    ephemeralPrivateKey: crypto.getRandomValues(new Uint8Array(KEY_LENGTH)),
    nonce: crypto.getRandomValues(new Uint8Array(NONCE_LENGTH)),
  };
}

export async function encryptForPubkey(
  recipientX25519Hex: string,
  plaintext: Uint8Array,
): Promise<EncryptionContext> {
  return encryptLayer(fromHexToArray(recipientX25519Hex), plaintext, drawLayerSecrets());
}

export async function encryptLayer(
  recipientKey: Uint8Array,
  plaintext: Uint8Array,
  { ephemeralPrivateKey, nonce }: LayerSecrets,
): Promise<EncryptionContext> {
  const keys = await deriveLayerKeys(recipientKey, ephemeralPrivateKey);
  const key = await importAesKey(keys.symmetricKey, 'encrypt');
  const encrypted = await encryptAesGcm(key, nonce, plaintext);
  return { ciphertext: concatUInt8Array(nonce, encrypted), ...keys };
}

/** The sender's side. */
export async function deriveLayerKeys(
  recipientKey: Uint8Array,
  ephemeralPrivateKey: Uint8Array,
): Promise<Omit<EncryptionContext, 'ciphertext'>> {
  const sodium = await getSodiumRenderer();
  const ephemeralKey = sodium.crypto_scalarmult_base(ephemeralPrivateKey);
  const symmetricKey = hkdf(
    sodium,
    sodium.crypto_scalarmult(ephemeralPrivateKey, recipientKey),
    concatUInt8Array(INFO_LABEL, ephemeralKey, recipientKey),
  );
  return { symmetricKey, ephemeralKey };
}

/** The recipient's side: the key that the sender encrypted with. */
export async function deriveSymmetricKey(
  ephemeralKey: Uint8Array,
  privateKey: Uint8Array,
): Promise<Uint8Array> {
  const sodium = await getSodiumRenderer();
  return hkdf(
    sodium,
    sodium.crypto_scalarmult(privateKey, ephemeralKey),
    concatUInt8Array(INFO_LABEL, ephemeralKey, sodium.crypto_scalarmult_base(privateKey)),
  );
}

/** Gives the encrypted text and the tag; the nonce must stand before them. */
export async function encryptAesGcm(
  key: CryptoKey,
  nonce: Uint8Array,
  plaintext: Uint8Array,
): Promise<Uint8Array> {
  return new Uint8Array(await crypto.subtle.encrypt(aesGcm(nonce), key, plaintext as BufferSource));
}

export async function decryptAesGcm(
  symmetricKey: Uint8Array,
  ciphertext: Uint8Array,
): Promise<Uint8Array> {
  const decrypted = await crypto.subtle.decrypt(
    aesGcm(ciphertext.subarray(0, NONCE_LENGTH)),
    await importAesKey(symmetricKey, 'decrypt'),
    ciphertext.subarray(NONCE_LENGTH) as BufferSource,
  );
  return new Uint8Array(decrypted);
}

/**
 * HKDF-SHA-256 (RFC 5869) without salt. One block is all we take, so each of its two steps is one HMAC; libsodium's is
 * twenty times faster here than a trip through WebCrypto.
 */
function hkdf(sodium: Sodium, sharedSecret: Uint8Array, info: Uint8Array): Uint8Array {
  const pseudorandomKey = sodium.crypto_auth_hmacsha256(sharedSecret, new Uint8Array(KEY_LENGTH));
  return sodium.crypto_auth_hmacsha256(concatUInt8Array(info, Uint8Array.of(1)), pseudorandomKey);
}

function aesGcm(nonce: Uint8Array): AesGcmParams {
  return { name: 'AES-GCM', iv: nonce as BufferSource };
}

export function importAesKey(key: Uint8Array, usage: 'encrypt' | 'decrypt'): Promise<CryptoKey> {
  return crypto.subtle.importKey('raw', key as BufferSource, 'AES-GCM', false, [usage]);
}
