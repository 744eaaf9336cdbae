/**
 * The cipher of files on the file server. A blob is an IV, the AES-256-CBC ciphertext and an HMAC-SHA256 of both; the
 * recipient learns the key and the blob's digest from the message.
 */
import { addAttachmentPadding } from './padding';

const KEYS_LENGTH = 64;
const IV_LENGTH = 16;
const MAC_LENGTH = 32;

export interface EncryptedAttachment {
  /** The whole blob. */
  readonly ciphertext: Uint8Array<ArrayBuffer>;
  readonly digest: Uint8Array<ArrayBuffer>;
}

/** Encrypts a file with a key of its own. Padding hides its length. */
export async function sealAttachment(
  content: Uint8Array,
  shouldPad: boolean,
): Promise<EncryptedAttachment & { readonly key: Uint8Array }> {
  const key = crypto.getRandomValues(new Uint8Array(KEYS_LENGTH));
  const iv = crypto.getRandomValues(new Uint8Array(IV_LENGTH));
  const padded = shouldPad ? addAttachmentPadding(content) : content;
  return { key, ...(await encryptAttachment(padded, key, iv)) };
}

/** A key and an IV may serve for one file only. */
export async function encryptAttachment(
  plaintext: ArrayBuffer | Uint8Array,
  keys: Uint8Array,
  iv: Uint8Array,
): Promise<EncryptedAttachment> {
  if (!(plaintext instanceof ArrayBuffer) && !ArrayBuffer.isView(plaintext)) {
    throw new TypeError(`Attachments are encrypted from bytes, not from: ${typeof plaintext}`);
  }
  const { aesKey, macKey } = await importKeys(keys);
  if (iv.length !== IV_LENGTH) {
    throw new Error('Got invalid length attachment iv');
  }
  const encrypted = await crypto.subtle.encrypt(
    { name: 'AES-CBC', iv: iv as BufferSource },
    aesKey,
    plaintext as BufferSource,
  );
  const macAt = IV_LENGTH + encrypted.byteLength;
  const blob = new Uint8Array(macAt + MAC_LENGTH);
  blob.set(iv);
  blob.set(new Uint8Array(encrypted), IV_LENGTH);
  blob.set(
    new Uint8Array(await crypto.subtle.sign('HMAC', macKey, blob.subarray(0, macAt))),
    macAt,
  );
  return { ciphertext: blob, digest: await sha256Of(blob) };
}

/** Decrypts nothing before both the MAC and the digest hold. */
export async function decryptAttachment(
  blob: Uint8Array,
  keys: Uint8Array,
  digest: Uint8Array | null | undefined,
): Promise<Uint8Array<ArrayBuffer>> {
  const { aesKey, macKey } = await importKeys(keys);
  if (blob.length < IV_LENGTH + MAC_LENGTH) {
    throw new Error('Got invalid length attachment');
  }
  const macAt = blob.length - MAC_LENGTH;
  const mac = blob.subarray(macAt) as BufferSource;
  const covered = blob.subarray(0, macAt) as BufferSource;
  if (!(await crypto.subtle.verify('HMAC', macKey, mac, covered))) {
    throw new Error('Bad MAC');
  }
  if (!digest) {
    throw new Error('Failure: Ask sender to update Ostrel and resend.');
  }
  if (!areEqual(await sha256Of(blob), digest)) {
    throw new Error('Bad digest');
  }
  const plaintext = await crypto.subtle.decrypt(
    { name: 'AES-CBC', iv: blob.subarray(0, IV_LENGTH) as BufferSource },
    aesKey,
    blob.subarray(IV_LENGTH, macAt) as BufferSource,
  );
  return new Uint8Array(plaintext);
}

async function importKeys(keys: Uint8Array) {
  if (keys.length !== KEYS_LENGTH) {
    throw new Error('Got invalid length attachment keys');
  }
  const [aesKey, macKey] = await Promise.all([
    crypto.subtle.importKey('raw', keys.slice(0, 32), 'AES-CBC', false, ['encrypt', 'decrypt']),
    crypto.subtle.importKey('raw', keys.slice(32), { name: 'HMAC', hash: 'SHA-256' }, false, [
      'sign',
      'verify',
    ]),
  ]);
  return { aesKey, macKey };
}

async function sha256Of(bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await crypto.subtle.digest('SHA-256', bytes as BufferSource));
}

/** Looks at every byte, whatever they hold. */
function areEqual(one: Uint8Array, other: Uint8Array): boolean {
  let difference = one.length ^ other.length;
  for (const [index, byte] of one.entries()) {
    difference |= byte ^ (other[index] ?? 0);
  }
  return difference === 0;
}
