/** An account's keys: all follow from one seed of 32 bytes, which the recovery phrase stands for. */
import { concatUInt8Array } from './concat-bytes';
import { toHex } from './encoding';
import { getSodiumRenderer } from './sodium';

/** The first byte of every account and closed-group id. */
const ID_PREFIX = 0xc7;

export interface Ed25519KeyPair {
  readonly publicKey: Uint8Array;
  /** 64 bytes: the seed, then the public key. */
  readonly privateKey: Uint8Array;
}

export interface IdentityKeyPair {
  /** 33 bytes; in hex it is the account id. */
  readonly pubKey: Uint8Array;
  /** The X25519 private key. */
  readonly privKey: Uint8Array;
  /** Signs, and both X25519 keys are made from it. */
  readonly ed25519KeyPair: Ed25519KeyPair;
}

export async function mivraGenerateKeyPair(seed: Uint8Array): Promise<IdentityKeyPair> {
  const sodium = await getSodiumRenderer();
  const { publicKey, privateKey } = sodium.crypto_sign_seed_keypair(seed);
  return {
    pubKey: withIdPrefix(sodium.crypto_sign_ed25519_pk_to_curve25519(publicKey)),
    privKey: sodium.crypto_sign_ed25519_sk_to_curve25519(privateKey),
    ed25519KeyPair: { publicKey, privateKey },
  };
}

/** The id of the account or closed group that an X25519 public key belongs to. */
export function idOfPublicKey(x25519PublicKey: Uint8Array): string {
  return toHex(withIdPrefix(x25519PublicKey));
}

export function withoutIdPrefix(publicKey: Uint8Array): Uint8Array {
  return publicKey.length === 33 && publicKey[0] === ID_PREFIX ? publicKey.subarray(1) : publicKey;
}

function withIdPrefix(publicKey: Uint8Array): Uint8Array {
  return concatUInt8Array(Uint8Array.of(ID_PREFIX), publicKey);
}
