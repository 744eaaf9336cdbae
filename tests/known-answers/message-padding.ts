import { expect } from 'vitest';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { addMessagePadding, removeMessagePadding } from '../../src/core/padding';
import { type ExpectedError, expectOutcome } from '../support/known-answer';

interface Case {
  op: 'pad' | 'unpad';
  content?: string;
  padded: string;
  error?: ExpectedError;
}

export async function run({ op, content, padded, error }: Case) {
  if (op === 'pad') {
    expect(toHex(addMessagePadding(fromHexToArray(content as string)))).toBe(padded);
  }
  await expectOutcome(() => toHex(removeMessagePadding(fromHexToArray(padded))), {
    result: content,
    error,
  });
}
