import { describe, expect, test } from 'vitest';
import {
  decode,
  type Encoding,
  encode,
  sanitizeMivraUsername,
  stringToArrayBuffer,
} from './encoding';

const bytesOf = (text: string, encoding: Encoding) => [...new Uint8Array(encode(text, encoding))];

test.each<[Encoding, string, number[]]>([
  ['utf8', '\u{feff}aé😀', [0xef, 0xbb, 0xbf, 0x61, 0xc3, 0xa9, 0xf0, 0x9f, 0x98, 0x80]],
  ['hex', '00ff7a', [0, 255, 122]],
  ['base64', 'AP96', [0, 255, 122]],
  ['base64', '+/8=', [251, 255]],
  ['base64', '+w==', [251]],
  ['binary', 'a\u0080\u00ff', [97, 128, 255]],
])('%s %j stands for its bytes, both ways', (encoding, text, bytes) => {
  expect(bytesOf(text, encoding)).toEqual(bytes);
  expect(decode(Uint8Array.from(bytes), encoding)).toBe(text);
});

test.each<[Encoding, string, number[]]>([
  ['hex', 'ABzz01', [0xab]],
  ['hex', 'ZZ', []],
  ['base64', '-_8', [251, 255]],
  ['base64', ' A\nP9\t6 ', [0, 255, 122]],
  ['base64', 'AP96A', [0, 255, 122]],
  ['base64', 'AP9=6AP9', [0, 255]],
  ['base64', '→¼\u200e', [0, 0]],
  ['base64', 'AP9→AP96', [0, 255, 64, 0, 255, 122]],
  ['binary', '\u2192', [0x92]],
])('%s reads %j as far as it goes', (encoding, text, bytes) => {
  expect(bytesOf(text, encoding)).toEqual(bytes);
});

test.each<Encoding>(['utf8', 'hex', 'base64', 'binary'])('%s carries 100,000 bytes', encoding => {
  const values = encoding === 'utf8' ? 128 : 256;
  const bytes = Uint8Array.from({ length: 100_000 }, (_, i) => i % values);
  const carried = new Uint8Array(encode(decode(bytes, encoding), encoding));
  expect(Buffer.compare(carried, bytes)).toBe(0);
});

describe('bytes', () => {
  test('of a view are only those that it covers', () => {
    expect(decode(Uint8Array.of(1, 2, 3).subarray(1, 2), 'hex')).toBe('02');
  });

  test('of a text fill their whole buffer', () => {
    expect(encode('a', 'utf8').byteLength).toBe(1);
    expect(encode('A===', 'base64').byteLength).toBe(0);
  });

  test('are refused where the text is cut or none', () => {
    expect(() => encode('A', 'hex')).toThrow('Illegal str: Length not a multiple of 2');
    expect(() => stringToArrayBuffer(5 as never)).toThrow(
      new TypeError("'string' must be a string"),
    );
  });
});

test('a display name keeps its ASCII letters and digits', () => {
  expect(sanitizeMivraUsername('Ana María 2!')).toBe('AnaMara2');
});
