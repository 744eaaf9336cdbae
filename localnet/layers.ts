/**
 * The layers of an onion request: the frame that joins a ciphertext with a JSON record, and the
 * cipher that a node removes with its X25519 key.
 */
import {
  createCipheriv,
  createDecipheriv,
  diffieHellman,
  hkdfSync,
  type KeyObject,
  randomBytes,
} from 'node:crypto';
import { type KeyPair, publicKeyFrom } from './keys';

const NONCE_LENGTH = 12;
const TAG_LENGTH = 16;
const PIECE_LENGTH = 64 * 1024;

export interface Frame {
  readonly ciphertext: Buffer;
  readonly record: Record<string, unknown>;
}

export function writeFrame(ciphertext: Buffer, record: object): Buffer {
  const length = Buffer.alloc(4);
  length.writeInt32LE(ciphertext.length);
  return Buffer.concat([length, ciphertext, Buffer.from(JSON.stringify(record))]);
}

export function readFrame(bytes: Buffer): Frame {
  const length = bytes.length < 4 ? -1 : bytes.readInt32LE();
  if (length < 0 || length > bytes.length - 4) {
    throw new Error(`a frame of ${bytes.length} bytes cannot hold a ciphertext of ${length}`);
  }
  const record: unknown = JSON.parse(bytes.toString('utf8', 4 + length));
  if (typeof record !== 'object' || record === null) {
    throw new Error('the JSON of a frame is not a record');
  }
  return { ciphertext: bytes.subarray(4, 4 + length), record: { ...record } };
}

/** The key of a layer, as both of its ends find it: `ours` is the private key of either. */
export function agreeOnKey(
  ours: KeyObject,
  theirs: Buffer,
  ephemeralKey: Buffer,
  recipientKey: Buffer,
): Buffer {
  // An all-zero result, which a made-up key can force, makes diffieHellman fail.
  const secret = diffieHellman({ privateKey: ours, publicKey: publicKeyFrom('x25519', theirs) });
  const info = Buffer.concat([Buffer.from('mivra-layer-v1'), ephemeralKey, recipientKey]);
  return Buffer.from(hkdfSync('sha256', secret, Buffer.alloc(0), info, 32));
}

export function keyOfLayer(ephemeralKey: Buffer, recipient: KeyPair): Buffer {
  return agreeOnKey(recipient.privateKey, ephemeralKey, ephemeralKey, recipient.publicKey);
}

export function seal(key: Buffer, plaintext: Buffer, nonce = randomBytes(NONCE_LENGTH)): Buffer {
  const cipher = createCipheriv('aes-256-gcm', key, nonce);
  return Buffer.concat([nonce, cipher.update(plaintext), cipher.final(), cipher.getAuthTag()]);
}

/** Opens a sealed text in its own place, since each hop would make a copy of 15 MB otherwise. */
export function open(key: Buffer, sealed: Buffer): Buffer {
  if (sealed.length < NONCE_LENGTH + TAG_LENGTH) {
    throw new Error(`${sealed.length} bytes are too few for a nonce and a tag`);
  }
  const decipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, NONCE_LENGTH), {
    authTagLength: TAG_LENGTH,
  });
  decipher.setAuthTag(sealed.subarray(-TAG_LENGTH));
  const text = sealed.subarray(NONCE_LENGTH, -TAG_LENGTH);
  for (let start = 0; start < text.length; start += PIECE_LENGTH) {
    decipher.update(text.subarray(start, start + PIECE_LENGTH)).copy(text, start);
  }
  // Only checks the tag: in this mode nothing is left to decrypt.
  decipher.final();
  return text;
}

export interface PeeledLayer {
  readonly plaintext: Buffer;
  /** Opens the layer, and seals the reply to it. */
  readonly key: Buffer;
}

/** Removes one layer from what a hop is sent: a frame that names the layer's ephemeral key. */
export function peel({ ciphertext, record }: Frame, recipient: KeyPair): PeeledLayer {
  const ephemeralKey = record.ephemeral_key;
  if (typeof ephemeralKey !== 'string' || !/^[0-9a-f]{64}$/.test(ephemeralKey)) {
    throw new Error('"ephemeral_key" is not a key');
  }
  const key = keyOfLayer(Buffer.from(ephemeralKey, 'hex'), recipient);
  return { plaintext: open(key, ciphertext), key };
}
