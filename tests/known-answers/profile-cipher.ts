import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { decryptProfile, encryptProfile } from '../../src/core/profile-cipher';
import { byOperation, type ExpectedError, expectOutcome } from '../support/known-answer';

interface DecryptCase {
  data?: string;
  key: string;
  blob: string;
  error?: ExpectedError;
  error_name?: string;
}

const operations = {
  async encrypt(testCase: DecryptCase & { data: string }) {
    const { data, key, blob, error } = testCase;
    const encrypt = () => encryptProfile(fromHexToArray(data), fromHexToArray(key));
    if (error) {
      await expectOutcome(encrypt, { error });
      return;
    }
    await operations.decrypt(testCase);
    const again = toHex(await encrypt());
    expect(again.length).toBe(blob.length);
    expect(again).not.toBe(blob);
    await operations.decrypt({ data, key, blob: again });
  },

  async decrypt({ data, key, blob, error, error_name }: DecryptCase) {
    const decrypt = () => decryptProfile(fromHexToArray(blob), fromHexToArray(key));
    await expectOutcome(async () => toHex(await decrypt()), { result: data, error });
    if (error_name) {
      await expect(decrypt()).rejects.toMatchObject({ name: error_name });
    }
  },
};

export const run = byOperation(operations);
