/** Our wallet address, which stands in every message that we seal. The page's local storage holds it. */
import { getWalletAddress } from '../../core/wallet';

/**
 * Fails with a text for the user when the phrase is none. Needed at each start, too: browsers write their local storage
 * late, so a program that is killed right after sign-up loses the address.
 */
export async function storeWalletAddressOf(recoveryPhrase: string): Promise<void> {
  localStorage.setItem('userAddress', await getWalletAddress(recoveryPhrase, 'mainnet'));
}
