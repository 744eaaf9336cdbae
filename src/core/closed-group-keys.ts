/** A closed group's id and the X25519 key pairs that its messages are sealed to. */
import { type IdentityKeyPair, idOfPublicKey } from './account-keys';
import { fromHexToArray, toHex } from './encoding';
import { log } from './log';
import { getSodiumRenderer } from './sodium';

/** The form in which key pairs are stored. */
export interface HexKeyPair {
  readonly publicHex: string;
  readonly privateHex: string;
}

export class ECKeyPair {
  constructor(
    readonly publicKeyData: Uint8Array,
    readonly privateKeyData: Uint8Array,
  ) {}

  /** The account's own pair, which opens one-to-one messages. */
  static fromKeyPair({ pubKey, privKey }: Pick<IdentityKeyPair, 'pubKey' | 'privKey'>): ECKeyPair {
    return new ECKeyPair(pubKey, privKey);
  }

  static fromHexKeyPair({ publicHex, privateHex }: HexKeyPair): ECKeyPair {
    return new ECKeyPair(fromHexToArray(publicHex), fromHexToArray(privateHex));
  }

  toHexKeyPair(): HexKeyPair {
    return { publicHex: toHex(this.publicKeyData), privateHex: toHex(this.privateKeyData) };
  }
}

/** Whether the private key opens what is sealed to the public one. Others may send anything in their place. */
export async function isUsable({ publicKeyData, privateKeyData }: ECKeyPair): Promise<boolean> {
  const { crypto_scalarmult_SCALARBYTES: length, crypto_scalarmult_base } =
    await getSodiumRenderer();
  return (
    privateKeyData.length === length &&
    toHex(crypto_scalarmult_base(privateKeyData)) === toHex(publicKeyData)
  );
}

/** Gives a new id. The private half of its key is thrown away: the id is only an address. */
export async function generateClosedGroupPublicKey(): Promise<string> {
  const sodium = await getSodiumRenderer();
  const { publicKey } = sodium.crypto_sign_keypair();
  return idOfPublicKey(sodium.crypto_sign_ed25519_pk_to_curve25519(publicKey));
}

/** Gives nothing when libsodium fails. */
export async function generateCurve25519KeyPairWithoutPrefix(): Promise<ECKeyPair | undefined> {
  try {
    const sodium = await getSodiumRenderer();
    const { publicKey, privateKey } = sodium.crypto_sign_keypair();
    return new ECKeyPair(
      sodium.crypto_sign_ed25519_pk_to_curve25519(publicKey),
      sodium.crypto_sign_ed25519_sk_to_curve25519(privateKey),
    );
  } catch (error) {
    log.error('Could not generate a key pair for a closed group:', error);
    return undefined;
  }
}
