import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { decryptProfile, encryptProfile } from '../../src/core/profile-cipher';
import { type ExpectedError, expectOutcome } from '../support/known-answer';

interface Case {
  op: 'encrypt' | 'decrypt';
  data?: string;
  key: string;
  blob: string;
  error?: ExpectedError;
  error_name?: string;
}

export async function run({ op, data, key, blob, error, error_name }: Case) {
  const profileKey = fromHexToArray(key);
  const decrypt = () => decryptProfile(fromHexToArray(blob), profileKey);
  await expectOutcome(async () => toHex(await decrypt()), { result: data, error });
  if (error_name) {
    await expect(decrypt()).rejects.toMatchObject({ name: error_name });
  }
  if (op === 'encrypt') {
    const again = await encryptProfile(fromHexToArray(data as string), profileKey);
    expect(again.length).toBe(blob.length / 2);
    expect(toHex(again)).not.toBe(blob);
    expect(toHex(await decryptProfile(again, profileKey))).toBe(data);
  }
}
