import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestAccount, type TestAccount } from '../../../tests/support/account';
import { toHex } from '../../core/encoding';
import {
  getIdentityKeyPair,
  getOurPubKeyStrFromCache,
  identitySources,
} from '../../core/own-identity';
import { createWallet } from '../../core/wallet';
import { Data } from '../../data/data';
import { getNumber, getOwnWalletAddress, Storage } from '../../data/item-store';
import { hasSyncedInitialConfigurationItem } from '../../data/items';
import { Registration } from '../../data/registration';
import { setOpengroupPruning } from '../../shell/page/window-calls';
import { getToasts } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import { completeIdentity, generateKeypair, registerSingleDevice } from './account-manager';
import { signInWithRecovery, signUp } from './registration';

vi.mock('../../shell/page/window-calls', () => ({ setOpengroupPruning: vi.fn(async () => {}) }));

let account: TestAccount;

beforeEach(async () => {
  account = await openTestAccount();
  identitySources.fill({
    ...identitySources.get(),
    getItemById: Data.getItemById,
    getNumber,
  });
});
afterEach(() => {
  account.database.end();
});

test('each attempt begins without the data and the keys of the one before', async () => {
  await Storage.put('left over', 1);
  const [failed, created] = [await createWallet('mainnet'), await createWallet('mainnet')];
  vi.mocked(setOpengroupPruning).mockImplementationOnce(async () => {
    // Something asks for the keys meanwhile.
    await getIdentityKeyPair();
    throw new Error('no answer');
  });
  const attempt = { displayName: 'Ana', generatedRecoveryPhrase: failed.recoveryPhrase };
  expect(await signUp(attempt)).toBe(false);
  expect(getToasts()).toMatchObject([{ title: 'Error: no answer' }]);
  expect(await Data.getAllItems()).toEqual([]);

  expect(await signUp({ ...attempt, generatedRecoveryPhrase: created.recoveryPhrase })).toBe(true);
  const { pubKey } = await generateKeypair(created.recoveryPhrase);
  const id = toHex(pubKey);
  expect((await getIdentityKeyPair())?.pubKey).toEqual(pubKey);
  expect(getOurPubKeyStrFromCache()).toBe(id);
  expect(getOwnWalletAddress()).toBe(created.address);
  expect(Registration.isDone()).toBe(true);
  expect(await Data.getItemById(hasSyncedInitialConfigurationItem)).toMatchObject({ value: true });
  const [ourselves] = getConversationController().getConversations();
  expect(ourselves?.attributes).toMatchObject({
    id,
    profile: { displayName: 'Ana' },
    isApproved: true,
    didApproveMe: true,
  });
});

test('a new account is known as such from its first moment, which may be the last of the program', async () => {
  const { recoveryPhrase } = await createWallet('mainnet');
  const markDone = vi.spyOn(Registration, 'markDone');
  const known = new Promise(resolve => {
    markDone.mockImplementationOnce(async () =>
      resolve(await Data.getItemById(hasSyncedInitialConfigurationItem)),
    );
  });
  await signUp({ displayName: 'Ana', generatedRecoveryPhrase: recoveryPhrase });
  expect(await known).toMatchObject({ value: true });
});

test.each(['identityKey', 'number_id'])(
  'an account whose record "%s" is lost stays the same',
  async lost => {
    const { recoveryPhrase } = await createWallet('mainnet');
    await signUp({ displayName: 'Ana', generatedRecoveryPhrase: recoveryPhrase });
    const before = await Promise.all(['identityKey', 'number_id'].map(Data.getItemById));
    await Storage.remove(lost);
    await completeIdentity(recoveryPhrase);
    expect(await Promise.all(['identityKey', 'number_id'].map(Data.getItemById))).toEqual(before);
  },
);

test.each([
  ['', '', '', 'Mivra always needs a mnemonic. Either generated or given by the user'],
  ['word', '', '', 'We always needs a profileName'],
  ['word', '', 'Ana', 'We always needs a mnemonicLanguage'],
])(
  'no account comes of the phrase %j, the language %j and the name %j',
  async (phrase, language, name, message) => {
    await expect(registerSingleDevice(phrase, language, name)).rejects.toThrow(message);
  },
);

test('a restored account waits for its configuration, and keeps the phrase as it was typed', async () => {
  const { recoveryPhrase } = await createWallet('mainnet');
  const displayName = 'Ana';
  expect(await signInWithRecovery({ displayName, userRecoveryPhrase: ` ${recoveryPhrase} ` })).toBe(
    true,
  );
  expect(await Data.getItemById(hasSyncedInitialConfigurationItem)).toBeNull();
  expect(Storage.get('mnemonic')).toBe(` ${recoveryPhrase} `);
  expect(Storage.get('is_sign_in_recovery_phrase')).toBe(true);
});
