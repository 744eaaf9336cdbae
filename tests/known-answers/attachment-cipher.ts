import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { decryptAttachment, encryptAttachment } from '../../src/core/transport-cipher';
import { type ExpectedError, expectOutcome } from '../support/known-answer';

interface Case {
  op: 'encrypt' | 'decrypt';
  plaintext?: string;
  keys: string;
  iv?: string;
  blob: string;
  digest: string | null;
  error?: ExpectedError;
}

export async function run({ op, plaintext, keys, iv, blob, digest, error }: Case) {
  const keyBytes = fromHexToArray(keys);
  if (op === 'encrypt') {
    const encrypted = await encryptAttachment(
      fromHexToArray(plaintext as string),
      keyBytes,
      fromHexToArray(iv as string),
    );
    expect(toHex(encrypted.ciphertext)).toBe(blob);
    expect(toHex(encrypted.digest)).toBe(digest);
  }
  const givenDigest = digest === null ? null : fromHexToArray(digest);
  await expectOutcome(
    async () => toHex(await decryptAttachment(fromHexToArray(blob), keyBytes, givenDigest)),
    { result: plaintext, error },
  );
}
