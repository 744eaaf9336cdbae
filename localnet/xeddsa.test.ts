import { expect, test } from 'vitest';
import xeddsa from '../tests/vectors/xeddsa.json';
import { isSignedByAccount } from './xeddsa';

const cases = xeddsa.cases.filter(({ op }) => op === 'verify');

test.each(cases)('a known signature: $name', known => {
  const [key, message, signature] = [known.public, known.message, known.signature].map(hex =>
    Buffer.from(`${hex}`, 'hex'),
  ) as [Buffer, Buffer, Buffer];
  expect(isSignedByAccount(key, message, signature)).toBe(known.valid);
});
