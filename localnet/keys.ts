/** Raw 32-byte keys and signatures on top of `node:crypto`, which wants them wrapped. */
import {
  createPrivateKey,
  createPublicKey,
  type KeyObject,
  randomBytes,
  sign as signBytes,
  verify as verifyBytes,
} from 'node:crypto';
import sodium from 'libsodium-wrappers-sumo';

type Curve = 'ed25519' | 'x25519';

/** What stands before the 32 bytes of a private key in its DER form. */
const DER_PREFIX: Record<Curve, string> = {
  ed25519: '302e020100300506032b657004220420',
  x25519: '302e020100300506032b656e04220420',
};

/** The names of the curves in JWK, which `node:crypto` reads ten times faster than DER. */
const JWK_NAME: Record<Curve, string> = { ed25519: 'Ed25519', x25519: 'X25519' };

export interface KeyPair {
  readonly privateKey: KeyObject;
  readonly publicKey: Buffer;
}

export function keyPairFrom(curve: Curve, secret: Buffer): KeyPair {
  const privateKey = createPrivateKey({
    key: Buffer.concat([Buffer.from(DER_PREFIX[curve], 'hex'), secret]),
    format: 'der',
    type: 'pkcs8',
  });
  return { privateKey, publicKey: rawPublicKey(createPublicKey(privateKey)) };
}

export function rawPublicKey(key: KeyObject): Buffer {
  return key.export({ format: 'der', type: 'spki' }).subarray(-32);
}

export function newSecret(): Buffer {
  return randomBytes(32);
}

export function publicKeyFrom(curve: Curve, raw: Buffer): KeyObject {
  const key = { kty: 'OKP', crv: JWK_NAME[curve], x: raw.toString('base64url') };
  return createPublicKey({ key, format: 'jwk' });
}

export function sign(text: string, keys: KeyPair): string {
  return signBytes(null, Buffer.from(text), keys.privateKey).toString('base64');
}

export function isSignedBy(
  ed25519Key: Buffer,
  message: string | Buffer,
  signature: Buffer,
): boolean {
  return verifyBytes(null, Buffer.from(message), publicKeyFrom('ed25519', ed25519Key), signature);
}

/** An account's id is the X25519 form of its Ed25519 key; undefined for bytes that are no key. */
export function accountKeyOf(ed25519Key: Buffer): string | undefined {
  try {
    return Buffer.from(sodium.crypto_sign_ed25519_pk_to_curve25519(ed25519Key)).toString('hex');
  } catch {
    return undefined;
  }
}

/** An id as nodes know it: clients of the test network leave its prefix out. */
export function withoutPrefix(id: string): string | undefined {
  return /^(?:c7)?([0-9a-f]{64})$/i.exec(id)?.[1]?.toLowerCase();
}
