/** libsodium, which needs a moment before its first use. */
import sodium from 'libsodium-wrappers-sumo';

export type Sodium = typeof sodium;

export async function getSodiumRenderer(): Promise<Sodium> {
  await sodium.ready;
  return sodium;
}
