/**
 * Stands in for a wallet. An address made here only identifies its account: no coin can be received on it.
 */
import { fromHexToArray, toHex } from './encoding';
import { MnemonicError, mnDecode, mnEncode } from './recovery-phrase';

type NetworkType = 'mainnet' | 'testnet';

const SEED_LENGTH = 32;
const ADDRESS_PREFIX = 'zq';
const ADDRESS_DIGITS = '0123456789abcdefghijklmnopqrstuvwxyz';
/** Without the prefix. */
const ADDRESS_LENGTH = { mainnet: 95, testnet: 93 };

export async function createWallet(
  network: NetworkType,
): Promise<{ recoveryPhrase: string; address: string }> {
  const seed = crypto.getRandomValues(new Uint8Array(SEED_LENGTH));
  return { recoveryPhrase: mnEncode(toHex(seed)), address: await addressOfSeed(seed, network) };
}

/** Fails with a text for the user when the phrase is not one of an account. */
export async function getWalletAddress(
  recoveryPhrase: string,
  network: NetworkType,
): Promise<string> {
  return addressOfSeed(readSeed(recoveryPhrase), network);
}

/** Fails in the same way. */
export function readSeed(recoveryPhrase: string): Uint8Array<ArrayBuffer> {
  const seed = fromHexToArray(mnDecode(recoveryPhrase));
  if (seed.length !== SEED_LENGTH) {
    throw new MnemonicError("You've entered too many words, please try again");
  }
  return seed;
}

async function addressOfSeed(seed: Uint8Array<ArrayBuffer>, network: NetworkType): Promise<string> {
  const key = await crypto.subtle.importKey('raw', seed, 'HKDF', false, ['deriveBits']);
  const info = new TextEncoder().encode(`mivra-wallet-v1${network}`);
  const bits = await crypto.subtle.deriveBits(
    { name: 'HKDF', hash: 'SHA-256', salt: new Uint8Array(), info },
    key,
    ADDRESS_LENGTH[network] * 8,
  );
  const digits = Array.from(new Uint8Array(bits), byte => ADDRESS_DIGITS[byte % 36]);
  return ADDRESS_PREFIX + digits.join('');
}
