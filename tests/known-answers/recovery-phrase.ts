import { expect } from 'vitest';
import { mivraGenerateKeyPair } from '../../src/core/account-keys';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { mnDecode, mnEncode } from '../../src/core/recovery-phrase';
import { byOperation, type ExpectedError, expectOutcome } from '../support/known-answer';

interface Case {
  seed: string;
  phrase: string;
  error?: ExpectedError;
}

interface AccountCase extends Case {
  account_id: string;
  ed25519_public: string;
  ed25519_private: string;
  x25519_public: string;
  x25519_private: string;
}

const operations = {
  encode: ({ seed, phrase, error }: Case) =>
    expectOutcome(() => mnEncode(seed), { result: phrase, error }),

  decode: ({ seed, phrase, error }: Case) =>
    expectOutcome(() => mnDecode(phrase), { result: seed, error }),

  async account(testCase: AccountCase) {
    await operations.encode(testCase);
    await operations.decode(testCase);
    const keys = await mivraGenerateKeyPair(fromHexToArray(mnDecode(testCase.phrase)));
    expect({
      account_id: toHex(keys.pubKey),
      ed25519_public: toHex(keys.ed25519KeyPair.publicKey),
      ed25519_private: toHex(keys.ed25519KeyPair.privateKey),
      x25519_public: toHex(keys.pubKey.subarray(1)),
      x25519_private: toHex(keys.privKey),
    }).toEqual({
      account_id: testCase.account_id,
      ed25519_public: testCase.ed25519_public,
      ed25519_private: testCase.ed25519_private,
      x25519_public: testCase.x25519_public,
      x25519_private: testCase.x25519_private,
    });
  },
};

export const run = byOperation(operations);
