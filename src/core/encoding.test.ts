import { expect, test } from 'vitest';
import { fromBase64ToArray, fromHexToArray, fromUInt8ArrayToBase64, toHex } from './encoding';

const FORMS = {
  hex: { read: fromHexToArray, write: toHex },
  base64: { read: fromBase64ToArray, write: fromUInt8ArrayToBase64 },
};
type Form = keyof typeof FORMS;

test.each<[Form, string, number[]]>([
  ['hex', '00ff7a', [0, 255, 122]],
  ['base64', 'AP96', [0, 255, 122]],
  ['base64', '+/8=', [251, 255]],
  ['base64', '+w==', [251]],
])('%s %j stands for its bytes, both ways', (form, text, bytes) => {
  expect([...FORMS[form].read(text)]).toEqual(bytes);
  expect(FORMS[form].write(Uint8Array.from(bytes))).toBe(text);
});

test.each<[Form, string, number[]]>([
  ['hex', 'ABzz01', [0xab]],
  ['hex', 'ZZ', []],
  ['base64', '-_8', [251, 255]],
  ['base64', ' A\nP9\t6 ', [0, 255, 122]],
  ['base64', 'AP96A', [0, 255, 122]],
  ['base64', 'A===', []],
  ['base64', 'AP9=6AP9', [0, 255]],
  ['base64', '→¼\u200e', [0, 0]],
  ['base64', 'AP9→AP96', [0, 255, 64, 0, 255, 122]],
])('%s reads %j as far as it goes', (form, text, bytes) => {
  expect([...FORMS[form].read(text)]).toEqual(bytes);
});

test.each<Form>(['hex', 'base64'])('%s carries 100,000 bytes', form => {
  const bytes = Uint8Array.from({ length: 100_000 }, (_, i) => i % 256);
  const carried = FORMS[form].read(FORMS[form].write(bytes));
  expect(Buffer.compare(carried, bytes)).toBe(0);
});

test('the bytes of a view are only those that it covers', () => {
  expect(toHex(Uint8Array.of(1, 2, 3).subarray(1, 2))).toBe('02');
});

test('half a byte in hex is refused', () => {
  expect(() => fromHexToArray('A')).toThrow('Illegal str: Length not a multiple of 2');
});
