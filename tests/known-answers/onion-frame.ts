import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { encodeCiphertextPlusJson } from '../../src/core/onion-frame';

export function run(testCase: { ciphertext: string; json: string; frame: string }): void {
  const frame = encodeCiphertextPlusJson(
    fromHexToArray(testCase.ciphertext),
    JSON.parse(testCase.json),
  );
  expect(toHex(frame)).toBe(testCase.frame);
}
