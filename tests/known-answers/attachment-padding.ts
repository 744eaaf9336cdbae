import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { addAttachmentPadding, getUnpaddedAttachment } from '../../src/core/padding';
import { byOperation } from '../support/known-answer';

const operations = {
  length(testCase: { data_length: number; padded_length: number }) {
    const padded = addAttachmentPadding(new Uint8Array(testCase.data_length));
    expect(padded.length).toBe(testCase.padded_length);
  },

  pad({ data, padded }: { data: string; padded: string }) {
    expect(toHex(addAttachmentPadding(fromHexToArray(data)))).toBe(padded);
  },

  cut({ data, size, result }: { data: string; size: number; result?: string }) {
    const cut = getUnpaddedAttachment(fromHexToArray(data), size);
    expect(cut && toHex(cut)).toBe(result);
  },
};

export const run = byOperation(operations);
