import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { addMessagePadding, removeMessagePadding } from '../../src/core/padding';
import { byOperation, type ExpectedError, expectOutcome } from '../support/known-answer';

interface UnpadCase {
  content?: string;
  padded: string;
  error?: ExpectedError;
}

const operations = {
  pad(testCase: UnpadCase & { content: string }) {
    expect(toHex(addMessagePadding(fromHexToArray(testCase.content)))).toBe(testCase.padded);
    return operations.unpad(testCase);
  },

  unpad: ({ content, padded, error }: UnpadCase) =>
    expectOutcome(() => toHex(removeMessagePadding(fromHexToArray(padded))), {
      result: content,
      error,
    }),
};

export const run = byOperation(operations);
