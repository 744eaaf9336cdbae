import { expect, test } from 'vitest';
import { _cleanData } from './clean-data';

test('changes the record itself: true and false become numbers, functions go', () => {
  const bytes = Uint8Array.of(1, 2);
  const buffer = new ArrayBuffer(2);
  const record = {
    yes: true,
    list: [true, { no: false }, [false], null, 'text'],
    nested: { deeper: { yes: true } },
    nothing: null,
    absent: undefined,
    call: () => {},
    long: { low: 5, high: 0, toNumber: () => 5 },
    file: new File(['abc'], 'a.txt', { type: 'text/plain' }),
    bytes,
    buffer,
  };
  expect(_cleanData(record)).toBe(record);
  expect(record).toEqual({
    yes: 1,
    list: [true, { no: 0 }, [0], null, 'text'],
    nested: { deeper: { yes: 1 } },
    nothing: null,
    absent: undefined,
    long: 5,
    file: { name: 'a.txt', path: undefined, size: 3, type: 'text/plain' },
    bytes: Uint8Array.of(1, 2),
    buffer: new ArrayBuffer(2),
  });
  expect(record).not.toHaveProperty('call');
});
