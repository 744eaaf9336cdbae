/** Opens a sealed message with whichever key pair fits. */
import type { ECKeyPair } from '../closed-group-keys';
import { removeMessagePadding } from '../padding';
import { openSealedPayload } from '../sealed-payload';

export interface OpenedMessage {
  readonly senderId: string;
  readonly walletAddress: string;
  /** Without its padding. */
  readonly content: Uint8Array;
}

/**
 * Tries the key pairs in their order. A message that none of them opens is an outcome and no failure: whoever calls the
 * worker can tell it from a failure of the worker.
 */
export async function openMessage(
  ciphertext: Uint8Array,
  keyPairs: readonly ECKeyPair[],
  /** The worker does not know the network. */
  walletAddressLength: number,
): Promise<{ readonly opened?: OpenedMessage; readonly failures: readonly string[] }> {
  const failures: string[] = [];
  for (const keyPair of keyPairs) {
    try {
      const { senderId, walletAddress, body } = await openSealedPayload(
        ciphertext,
        keyPair,
        walletAddressLength,
      );
      const content = removeMessagePadding(body).slice();
      return { opened: { senderId, walletAddress, content }, failures };
    } catch (error) {
      failures.push(String(error));
    }
  }
  return { failures };
}
