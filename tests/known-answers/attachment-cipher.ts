import { fromHexToArray, toHex } from '../../src/core/encoding';
import { decryptAttachment, encryptAttachment } from '../../src/core/transport-cipher';
import { byOperation, type ExpectedError, expectOutcome } from '../support/known-answer';

interface DecryptCase {
  plaintext?: string;
  keys: string;
  blob: string;
  digest?: string;
  error?: ExpectedError;
}

interface EncryptCase extends DecryptCase {
  plaintext: string;
  iv: string;
}

const operations = {
  async encrypt(testCase: EncryptCase) {
    const { plaintext, keys, iv, blob, digest, error } = testCase;
    const encrypt = async () => {
      const encrypted = await encryptAttachment(
        fromHexToArray(plaintext),
        fromHexToArray(keys),
        fromHexToArray(iv),
      );
      return { blob: toHex(encrypted.ciphertext), digest: toHex(encrypted.digest) };
    };
    await expectOutcome(encrypt, { result: { blob, digest }, error });
    if (!error) {
      await operations.decrypt(testCase);
    }
  },

  decrypt({ plaintext, keys, blob, digest, error }: DecryptCase) {
    const givenDigest = digest === undefined ? undefined : fromHexToArray(digest);
    return expectOutcome(
      async () =>
        toHex(await decryptAttachment(fromHexToArray(blob), fromHexToArray(keys), givenDigest)),
      { result: plaintext, error },
    );
  },
};

export const run = byOperation(operations);
