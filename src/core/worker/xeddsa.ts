/**
 * XEdDSA: Ed25519 signatures made and checked with X25519 keys, as messages in rooms carry them. Signing is
 * deterministic. libsodium does the secret arithmetic; only public keys are converted here.
 */
import { Field } from '@noble/curves/abstract/modular.js';
import { concatUInt8Array } from '../concat-bytes';
import { getSodiumRenderer, type Sodium } from '../sodium';

const field = Field(2n ** 255n - 19n, { isLE: true });

/** Parts the nonce's hash from every hash that plain Ed25519 makes: no encoded point begins like this. */
const NONCE_PREFIX = new Uint8Array(32).fill(0xff);
NONCE_PREFIX[0] = 0xfe;
/** Random where signatures may differ. Ours must not. */
const NONCE_SUFFIX = new Uint8Array(64);

const SIGN_BIT = 0x80;

export async function signXeddsa(
  x25519PrivateKey: Uint8Array,
  message: Uint8Array,
): Promise<Uint8Array> {
  const sodium = await getSodiumRenderer();
  let scalar = reduce(sodium, clamp(x25519PrivateKey));
  const publicKey = sodium.crypto_scalarmult_ed25519_base_noclamp(scalar);
  // The verifier only knows the X25519 key, which has no sign, and takes the point with sign bit 0.
  if (lastByte(publicKey) & SIGN_BIT) {
    scalar = sodium.crypto_core_ed25519_scalar_negate(scalar);
    publicKey[31] = lastByte(publicKey) & ~SIGN_BIT;
  }
  const nonce = hashToScalar(sodium, NONCE_PREFIX, scalar, message, NONCE_SUFFIX);
  const noncePoint = sodium.crypto_scalarmult_ed25519_base_noclamp(nonce);
  const challenge = hashToScalar(sodium, noncePoint, publicKey, message);
  const response = sodium.crypto_core_ed25519_scalar_add(
    nonce,
    sodium.crypto_core_ed25519_scalar_mul(challenge, scalar),
  );
  return concatUInt8Array(noncePoint, response);
}

/** Fails when the key or the signature is none. */
export async function verifyXeddsa(
  x25519PublicKey: Uint8Array,
  message: Uint8Array,
  signature: Uint8Array,
): Promise<boolean> {
  const sodium = await getSodiumRenderer();
  return sodium.crypto_sign_verify_detached(signature, message, toEd25519Key(x25519PublicKey));
}

/** The Edwards point of the same private key, with sign bit 0: y = (u - 1) / (u + 1). */
function toEd25519Key(x25519PublicKey: Uint8Array): Uint8Array {
  const u = field.fromBytes(x25519PublicKey);
  return field.toBytes(field.div(field.sub(u, field.ONE), field.add(u, field.ONE)));
}

/** As X25519 reads a private key. */
function clamp(privateKey: Uint8Array): Uint8Array {
  const clamped = Uint8Array.from(privateKey);
  clamped[0] = (clamped[0] ?? 0) & 0xf8;
  clamped[31] = (lastByte(clamped) & 0x7f) | 0x40;
  return clamped;
}

function hashToScalar(sodium: Sodium, ...parts: Uint8Array[]): Uint8Array {
  return reduce(sodium, sodium.crypto_hash_sha512(concatUInt8Array(...parts)));
}

/** Modulo the group order. */
function reduce(sodium: Sodium, number: Uint8Array): Uint8Array {
  const wide = new Uint8Array(64);
  wide.set(number);
  return sodium.crypto_core_ed25519_scalar_reduce(wide);
}

function lastByte(key: Uint8Array): number {
  return key[31] ?? 0;
}
