import { expect } from 'vitest';
import { deriveOlderNameKey } from '../../src/core/worker/name-key';
import { decryptRecord, hashName } from '../../src/network/name-service';
import { type ExpectedError, expectOutcome } from '../support/known-answer';

interface NameCase {
  name: string;
  /** Absent for a name that the service cannot have. */
  name_hash?: string;
  result?: { encrypted_value?: string; nonce?: string };
  account_id?: string;
  error?: ExpectedError;
}

export async function run(testCase: NameCase): Promise<void> {
  const { name, name_hash, result = {}, account_id, error } = testCase;
  if (name_hash === undefined) {
    await expectOutcome(() => hashName(name), { error });
    return;
  }
  expect(await hashName(name)).toBe(name_hash);
  const open = () => decryptRecord(name, result, () => deriveOlderNameKey(name));
  await expectOutcome(open, { result: account_id, error });
}
