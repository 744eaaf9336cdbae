import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { InProcessWorker } from '../../tests/support/utils-worker';
import { type IdentityKeyPair, mivraGenerateKeyPair } from './account-keys';
import {
  ECKeyPair,
  generateClosedGroupPublicKey,
  generateCurve25519KeyPairWithoutPrefix,
  type HexKeyPair,
} from './closed-group-keys';
import { toHex } from './encoding';
import { MessageEncrypter } from './message-encrypter';
import { identitySources } from './own-identity';
import { removeMessagePadding } from './padding';
import { PubKey } from './pubkey';
import { OstrelService } from './schema';
import { openSealedPayload } from './sealed-payload';
import { startUtilsWorker } from './worker/bridge';

const { MIVRA_MESSAGE, CLOSED_GROUP_MESSAGE } = OstrelService.Envelope.Type;
const CONTENT = Uint8Array.of(1, 2, 3, 0x80);

let us: IdentityKeyPair;
let peer: IdentityKeyPair;
let groupId: PubKey;
let walletAddress: string | null;
let groupKeyPair: HexKeyPair | undefined;

beforeAll(async () => {
  us = await mivraGenerateKeyPair(new Uint8Array(32).fill(1));
  peer = await mivraGenerateKeyPair(new Uint8Array(32).fill(2));
  groupId = new PubKey(await generateClosedGroupPublicKey());
  identitySources.fill({
    getItemById: async () => ({ value: us }),
    getNumber: () => toHex(us.pubKey),
    getSetting: key => (key === 'userAddress' ? walletAddress : undefined),
    getConversation: id => (id === toHex(us.pubKey) ? { isVynHolder: 1 } : undefined),
    getLatestClosedGroupEncryptionKeyPair: async id =>
      id === groupId.key ? groupKeyPair : undefined,
  });
  startUtilsWorker.fill(() => new InProcessWorker());
});
beforeEach(() => {
  vi.stubGlobal('networkType', 'mainnet');
  walletAddress = 'z'.repeat(97);
});
afterAll(() => vi.unstubAllGlobals());

test('a message to an account opens with its key and names us', async () => {
  const { cipherText, ...rest } = await MessageEncrypter.encrypt(
    new PubKey(toHex(peer.pubKey)),
    CONTENT,
    MIVRA_MESSAGE,
  );
  expect(rest).toEqual({ envelopeType: MIVRA_MESSAGE, isVynHolder: true });
  expect(cipherText).toHaveLength(400);
  const opened = await openSealedPayload(cipherText, ECKeyPair.fromKeyPair(peer));
  expect(opened.senderId).toBe(toHex(us.pubKey));
  expect(opened.walletAddress).toBe(walletAddress);
  expect(removeMessagePadding(opened.body)).toEqual(CONTENT);
  await expect(openSealedPayload(cipherText, ECKeyPair.fromKeyPair(us))).rejects.toThrow();
});

test("a message to a closed group is sealed to the group's latest key pair", async () => {
  const keyPair = (await generateCurve25519KeyPairWithoutPrefix()) as ECKeyPair;
  const { publicHex, privateHex } = keyPair.toHexKeyPair();
  for (const storedHex of [publicHex, `c7${publicHex}`]) {
    groupKeyPair = { publicHex: storedHex, privateHex };
    const { cipherText, ...rest } = await MessageEncrypter.encrypt(
      groupId,
      CONTENT,
      CLOSED_GROUP_MESSAGE,
    );
    expect(rest).toEqual({ envelopeType: CLOSED_GROUP_MESSAGE, sealedTo: storedHex });
    const { body } = await openSealedPayload(cipherText, keyPair);
    expect(removeMessagePadding(body)).toEqual(CONTENT);
  }
});

describe('nothing is sealed', () => {
  const seal = (type: OstrelService.Envelope.Type) =>
    MessageEncrypter.encrypt(groupId, CONTENT, type);

  test.each([
    ['mainnet', null, '0 bytes instead of 97'],
    ['mainnet', 'z'.repeat(95), '95 bytes instead of 97'],
    ['mainnet', 'é'.repeat(97), '194 bytes instead of 97'],
    ['testnet', 'z'.repeat(97), '97 bytes instead of 95'],
  ])('on the %s with the wallet address %j', async (networkType, address, message) => {
    vi.stubGlobal('networkType', networkType);
    walletAddress = address;
    await expect(seal(MIVRA_MESSAGE)).rejects.toThrow(message);
  });

  test('for a closed group without a key pair', async () => {
    groupKeyPair = undefined;
    await expect(seal(CLOSED_GROUP_MESSAGE)).rejects.toThrow(
      "Couldn't get key pair for closed group",
    );
  });

  test('for an unknown type of envelope', async () => {
    await expect(seal(3 as never)).rejects.toThrow('Invalid encryption type:3');
  });
});
