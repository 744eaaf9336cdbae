/*
 * Pins the address that a fixed phrase leads to on each network, and checks that a random new
 * phrase leads back to its own address and that an overlong one is refused.
 */
import { expect, test } from 'vitest';
import { createWallet, getWalletAddress } from './wallet';

const PHRASE_OF_ZEROS = Array(25).fill('abacus').join(' ');

test.each([
  [
    'mainnet',
    'zqcuxn6viijxwxqj23ne6g7oy1zzf5eunnrmod5n8mjh6q0g584cgittwylfhhu8srvs1wg15tq0qgtt8ljudajqr7c4nhpaf',
  ],
  [
    'testnet',
    'zqu9jnaw0dt5rexsxt2jwatp1erbkzn2r2hzfzmc069jcapyq7wx1xxhdipsipk8cmjdywlkjlff5kjbxkfrszsgxlkaca7',
  ],
] as const)('a phrase has one address on %s', async (network, address) => {
  // The network goes into the key derivation too, so the shorter testnet address is no cut-off
  // mainnet one. A change to the label, digits or lengths there shows here.
  expect(await getWalletAddress(PHRASE_OF_ZEROS, network)).toBe(address);
});

test('the phrase of a new wallet leads back to its address', async () => {
  const { recoveryPhrase, address } = await createWallet('mainnet');
  expect(await getWalletAddress(recoveryPhrase, 'mainnet')).toBe(address);
});

test('a phrase of another length than an account has is refused', async () => {
  await expect(
    getWalletAddress(`${PHRASE_OF_ZEROS} abacus abacus abacus`, 'mainnet'),
  ).rejects.toThrow('too many words');
});
