import { expect } from 'vitest';
import { fromBase64ToArray, fromHexToArray, toHex } from '../../src/core/encoding';
import {
  decryptAesGcm,
  deriveSymmetricKey,
  encryptLayer,
} from '../../src/core/worker/layer-cipher';
import { type ExpectedError, expectOutcome } from '../support/known-answer';

interface EncryptCase {
  recipient_public: string;
  recipient_private: string;
  ephemeral_private: string;
  ephemeral_public: string;
  nonce: string;
  plaintext: string;
  symmetric_key: string;
  ciphertext: string;
}

interface DeriveCase {
  ephemeral_public: string;
  recipient_private: string;
  symmetric_key?: string;
  error?: ExpectedError;
}

interface DecryptCase {
  symmetric_key: string;
  ciphertext: string;
  plaintext?: string;
  error?: ExpectedError;
}

interface ChallengeCase {
  private: string;
  challenge: { ciphertext: string; ephemeral_public_key: string };
  token: string;
}

const operations = {
  async encrypt(testCase: EncryptCase) {
    const layer = await encryptLayer(
      fromHexToArray(testCase.recipient_public),
      fromHexToArray(testCase.plaintext),
      {
        ephemeralPrivateKey: fromHexToArray(testCase.ephemeral_private),
        nonce: fromHexToArray(testCase.nonce),
      },
    );
    expect(toHex(layer.ciphertext)).toBe(testCase.ciphertext);
    expect(toHex(layer.symmetricKey)).toBe(testCase.symmetric_key);
    expect(toHex(layer.ephemeralKey)).toBe(testCase.ephemeral_public);
    await operations.derive(testCase);
    await operations.decrypt(testCase);
  },

  derive: ({ ephemeral_public, recipient_private, symmetric_key, error }: DeriveCase) =>
    expectOutcome(
      async () =>
        toHex(
          await deriveSymmetricKey(
            fromHexToArray(ephemeral_public),
            fromHexToArray(recipient_private),
          ),
        ),
      { result: symmetric_key, error },
    ),

  decrypt: ({ symmetric_key, ciphertext, plaintext, error }: DecryptCase) =>
    expectOutcome(
      async () =>
        toHex(await decryptAesGcm(fromHexToArray(symmetric_key), fromHexToArray(ciphertext))),
      { result: plaintext, error },
    ),

  async challenge({ private: privateKey, challenge, token }: ChallengeCase) {
    const symmetricKey = await deriveSymmetricKey(
      fromBase64ToArray(challenge.ephemeral_public_key),
      fromHexToArray(privateKey),
    );
    const opened = await decryptAesGcm(symmetricKey, fromBase64ToArray(challenge.ciphertext));
    expect(toHex(opened)).toBe(token);
  },
};

export const run = (testCase: { op: keyof typeof operations }) =>
  operations[testCase.op](testCase as never);
