import { fromBase64ToArray, fromHexToArray, toHex } from '../../src/core/encoding';
import {
  decryptAesGcm,
  deriveSymmetricKey,
  encryptLayer,
} from '../../src/core/worker/layer-cipher';
import { byOperation, type ExpectedError, expectOutcome } from '../support/known-answer';

interface EncryptCase {
  recipient_public: string;
  recipient_private: string;
  ephemeral_private: string;
  ephemeral_public: string;
  nonce: string;
  plaintext: string;
  symmetric_key: string;
  ciphertext: string;
  error?: ExpectedError;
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
  token?: string;
  error?: ExpectedError;
}

const operations = {
  async encrypt(testCase: EncryptCase) {
    const { ciphertext, symmetric_key, ephemeral_public, error } = testCase;
    const encrypt = async () => {
      const layer = await encryptLayer(
        fromHexToArray(testCase.recipient_public),
        fromHexToArray(testCase.plaintext),
        {
          ephemeralPrivateKey: fromHexToArray(testCase.ephemeral_private),
          nonce: fromHexToArray(testCase.nonce),
        },
      );
      return {
        ciphertext: toHex(layer.ciphertext),
        symmetric_key: toHex(layer.symmetricKey),
        ephemeral_public: toHex(layer.ephemeralKey),
      };
    };
    await expectOutcome(encrypt, {
      result: { ciphertext, symmetric_key, ephemeral_public },
      error,
    });
    if (!error) {
      await operations.derive(testCase);
      await operations.decrypt(testCase);
    }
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

  challenge({ private: privateKey, challenge, token, error }: ChallengeCase) {
    const open = async () => {
      const symmetricKey = await deriveSymmetricKey(
        fromBase64ToArray(challenge.ephemeral_public_key),
        fromHexToArray(privateKey),
      );
      return toHex(await decryptAesGcm(symmetricKey, fromBase64ToArray(challenge.ciphertext)));
    };
    return expectOutcome(open, { result: token, error });
  },
};

export const run = byOperation(operations);
