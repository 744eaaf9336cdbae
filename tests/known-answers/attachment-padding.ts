import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { addAttachmentPadding, getUnpaddedAttachment } from '../../src/core/padding';

type Case =
  | { op: 'length'; data_length: number; padded_length: number }
  | { op: 'pad'; data: string; padded: string }
  | { op: 'cut'; data: string; size: number; result: string | null };

export function run(testCase: Case) {
  if (testCase.op === 'length') {
    const padded = addAttachmentPadding(new Uint8Array(testCase.data_length));
    expect(padded.length).toBe(testCase.padded_length);
    return;
  }
  const data = fromHexToArray(testCase.data);
  if (testCase.op === 'pad') {
    expect(toHex(addAttachmentPadding(data))).toBe(testCase.padded);
    return;
  }
  const cut = getUnpaddedAttachment(data, testCase.size);
  expect(cut ? toHex(cut) : null).toBe(testCase.result);
}
