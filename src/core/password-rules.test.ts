import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { generateHash, matchesHash, validatePassword } from './password-rules';

globalThis.i18n = Object.assign((key: string) => key, { getLocale: () => 'en' });

test.each([
  [null, 'passwordTypeError'],
  [1234, 'passwordTypeError'],
  ['', 'passwordFieldEmpty'],
  [' \t\n ', 'passwordFieldEmpty'],
  [' abc ', 'passwordLengthError'],
  ['é'.repeat(27), 'passwordLengthError'],
  ['pässword', 'passwordCharacterError'],
  ['pass\tword', 'passwordCharacterError'],
  ['pass"word', 'passwordCharacterError'],
  ["pass'word", 'passwordCharacterError'],
  ['abcd', null],
  [`  ${'z'.repeat(26)}  `, null],
  ['!#$%& ()*+,-./09:;<=>?@', null],
  ['AZ [\\]^_`az{|}~', null],
])('password %j: %s', (password, error) => expect(validatePassword(password)).toBe(error));

test('a password is known by its hash, whatever blanks are around it', () => {
  const hash = createHash('sha512').update('abc 123').digest('hex');
  expect(generateHash(' abc 123\n')).toBe(hash);
  expect(matchesHash('abc 123 ', ` ${hash}\n`)).toBe(true);
  expect(matchesHash('abc 124', hash)).toBe(false);
  expect(generateHash('')).toBe('');
  expect(matchesHash('', '')).toBe(false);
});
