/** Finds our wallet address anew from our recovery phrase. */
import { setOwnWalletAddress } from '../../core/own-wallet-address';
import { getWalletAddress } from '../../core/wallet';

/**
 * Fails with a text for the user when the phrase is none. Needed at each start, too: browsers write their local storage
 * late, so a program that is killed right after sign-up loses the address.
 */
export async function storeWalletAddressOf(recoveryPhrase: string): Promise<void> {
  setOwnWalletAddress(await getWalletAddress(recoveryPhrase, 'mainnet'));
}
