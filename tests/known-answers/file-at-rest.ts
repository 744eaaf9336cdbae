import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { decryptAttachmentBuffer } from '../../src/core/worker/file-at-rest';

export async function run(testCase: { key: string; file: string; plaintext: string }) {
  const plaintext = await decryptAttachmentBuffer(
    fromHexToArray(testCase.key),
    fromHexToArray(testCase.file),
  );
  expect(toHex(plaintext)).toBe(testCase.plaintext);
}
