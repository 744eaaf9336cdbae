import { expect, test } from 'vitest';
import { type PageFrame, packFrame, unpackFrame } from './frames';

test('bytes arrive as plain byte arrays, also out of a buffer of Node', () => {
  const received = Buffer.from(packFrame([1, 'name', [Uint8Array.of(1, 2)]]));

  const [, , args] = unpackFrame<PageFrame>(received);

  expect(args).toStrictEqual([Uint8Array.of(1, 2)]);
  expect(JSON.stringify(args)).toBe('[{"0":1,"1":2}]');
});
