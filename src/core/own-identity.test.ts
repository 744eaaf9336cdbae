import { beforeEach, expect, test, vi } from 'vitest';
import * as identity from './own-identity';
import { PubKey } from './pubkey';

const ID = `c7${'ab'.repeat(32)}`;
const identityKey = {
  pubKey: new Uint8Array(33),
  privKey: new Uint8Array(32),
  ed25519KeyPair: {
    publicKey: new Uint8Array(32).fill(1),
    privateKey: new Uint8Array(64).fill(2),
  },
};

function load(stored: {
  number?: string;
  identityKey?: unknown;
  conversation?: identity.OwnConversation;
}) {
  const getItemById = vi.fn(async (id: string) =>
    id === 'identityKey' && stored.identityKey ? { value: stored.identityKey } : undefined,
  );
  identity.identitySources.fill({
    getItemById,
    getNumber: () => stored.number,
    getSetting: key => (key === 'primaryDevicePubKey' ? ID : undefined),
    getConversation: id => (id === ID ? stored.conversation : undefined),
    getLatestClosedGroupEncryptionKeyPair: async () => undefined,
  });
  return { ...identity, getItemById };
}

beforeEach(() => vi.spyOn(console, 'error').mockReturnValue());

test('an id text is ours as it stands, a key in any case', async () => {
  const { isUsFromCache } = load({ number: ID });
  expect(isUsFromCache(ID)).toBe(true);
  expect(isUsFromCache(ID.toUpperCase())).toBe(false);
  expect(isUsFromCache(new PubKey(`c7${'AB'.repeat(32)}`))).toBe(true);
});

test('an id by which only a room knows us is ours', () => {
  const { isUsAnyWembFromCache, loadKnownBlindedKeys } = load({ number: ID });
  const [ours, theirs] = [`15${'cd'.repeat(32)}`, `25${'ef'.repeat(32)}`];
  expect(isUsAnyWembFromCache(ID)).toBe(true);
  expect(() => isUsAnyWembFromCache(ours)).toThrow('loadKnownBlindedKeys must be called');
  loadKnownBlindedKeys(new Map([[ours, ID]]));
  expect([ours, theirs].map(isUsAnyWembFromCache)).toEqual([true, false]);
});

test('before registration nobody is us', async () => {
  const { isUsFromCache, getOurPubKeyFromCache } = load({});
  expect(() => getOurPubKeyFromCache()).toThrow('ourNumber is not set');
  expect(() => isUsFromCache(ID)).toThrow('ourNumber is not set');
  expect(() => isUsFromCache('')).toThrow('pubKey is not set');
});

test('the signing keys are read from bytes and from what JSON makes of them', async () => {
  const throughJson = { ...identityKey, ...JSON.parse(JSON.stringify(identityKey)) };
  for (const stored of [identityKey, throughJson]) {
    const { getUserED25519KeyPair, getItemById } = load({ identityKey: stored });
    const hex = { pubKey: '01'.repeat(32), privKey: '02'.repeat(64) };
    expect(await getUserED25519KeyPair()).toEqual(hex);
    expect(await getUserED25519KeyPair()).toEqual(hex);
    expect(getItemById).toHaveBeenCalledTimes(1);
  }
});

test('an identity without both signing keys has none', async () => {
  const { publicKey } = identityKey.ed25519KeyPair;
  for (const ed25519KeyPair of [undefined, { publicKey }, { publicKey, privateKey: {} }]) {
    const stored = { ...identityKey, ed25519KeyPair };
    const { getUserED25519KeyPair } = load({ identityKey: stored });
    expect(await getUserED25519KeyPair()).toBeUndefined();
  }
});

test('our profile comes from our own conversation', async () => {
  const profile = { displayName: 'Alice' };
  const url = 'http://files.test/files/1';
  const withKey = load({ conversation: { profile, avatarPointer: url, profileKey: '0102' } });
  expect(withKey.getOurProfile()).toEqual({
    displayName: 'Alice',
    avatarPointer: url,
    profileKey: Uint8Array.of(1, 2),
  });
  expect(load({ conversation: { profile } }).getOurProfile()?.profileKey).toBeNull();
  expect(load({ conversation: {} }).getOurProfile()).toBeUndefined();
  expect(load({}).getOurProfile()).toBeUndefined();
});
