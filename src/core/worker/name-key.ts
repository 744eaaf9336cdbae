/** The key of a name's record in its older form. Slow by design: most of a second, and 256 MB of memory. */
import { getSodiumRenderer } from '../sodium';

export async function deriveOlderNameKey(name: string): Promise<Uint8Array> {
  const sodium = await getSodiumRenderer();
  return sodium.crypto_pwhash(
    32,
    name.toLowerCase(),
    new Uint8Array(sodium.crypto_pwhash_SALTBYTES),
    sodium.crypto_pwhash_OPSLIMIT_MODERATE,
    sodium.crypto_pwhash_MEMLIMIT_MODERATE,
    sodium.crypto_pwhash_ALG_ARGON2ID13,
  );
}
