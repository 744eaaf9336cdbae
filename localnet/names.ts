/** Records of the name service: an account id, readable only by those who know the name. */
import { randomBytes } from 'node:crypto';
import sodium from 'libsodium-wrappers-sumo';

export interface NameRecord {
  /** Hex. */
  readonly encrypted_value: string;
  /** Hex. Records of the older form have none. */
  readonly nonce?: string;
}

/** The base64 text under which nodes keep the record of a name. */
export function hashOfName(name: string): string {
  return Buffer.from(hashBytes(name)).toString('base64');
}

export function nameRecord(
  name: string,
  accountId: string,
  nonce = randomBytes(sodium.crypto_aead_xchacha20poly1305_ietf_NPUBBYTES),
): NameRecord {
  const key = sodium.crypto_generichash(32, nameBytes(name), hashBytes(name));
  const value = sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(
    Buffer.from(accountId, 'hex'),
    null,
    null,
    nonce,
    key,
  );
  return { encrypted_value: sodium.to_hex(value), nonce: nonce.toString('hex') };
}

/** Takes a good part of a second and 256 MiB, as opening it does. */
export function olderNameRecord(name: string, accountId: string): NameRecord {
  const key = sodium.crypto_pwhash(
    sodium.crypto_secretbox_KEYBYTES,
    name.toLowerCase(),
    new Uint8Array(sodium.crypto_pwhash_SALTBYTES),
    sodium.crypto_pwhash_OPSLIMIT_MODERATE,
    sodium.crypto_pwhash_MEMLIMIT_MODERATE,
    sodium.crypto_pwhash_ALG_ARGON2ID13,
  );
  const nonce = new Uint8Array(sodium.crypto_secretbox_NONCEBYTES);
  const value = sodium.crypto_secretbox_easy(Buffer.from(accountId, 'hex'), nonce, key);
  return { encrypted_value: sodium.to_hex(value) };
}

function nameBytes(name: string): Buffer {
  return Buffer.from(name.toLowerCase(), 'latin1');
}

function hashBytes(name: string): Uint8Array {
  return sodium.crypto_generichash(32, nameBytes(name), null);
}
