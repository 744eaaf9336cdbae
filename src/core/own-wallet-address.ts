/** Our wallet address, which stands in every message that we seal. The page's local storage holds it. */
const ITEM = 'userAddress';

/** Empty when there is none. */
export const getOwnWalletAddress = (): string => localStorage.getItem(ITEM) ?? '';

export const setOwnWalletAddress = (address: string): void => localStorage.setItem(ITEM, address);
