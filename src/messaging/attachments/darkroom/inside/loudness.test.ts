import { expect, test } from 'vitest';
import { createMeter } from './loudness';

test.each([
  ['the loudest bar is 1', [[0.5, -0.5, 0.25, 0.25]], [1, 0.5]],
  [
    'all channels count',
    [
      [1, 1, 0, 0],
      [1, 1, 1, -1],
    ],
    [1, Math.SQRT1_2],
  ],
  ['silence stays silent', [[0, 0, 0, 0]], [0, 0]],
  ['there may be fewer samples than bars', [[1]], [1, 0]],
])('%s', (_what, channels, peaks) => {
  const meter = createMeter(channels[0]?.length ?? 0, 2);
  for (const channel of channels) {
    meter.add(Float32Array.from(channel), 0, 1);
  }
  expect(meter.read().map(Math.fround)).toEqual(peaks.map(Math.fround));
});

test('what sounds outside of the length counts to its ends', () => {
  const meter = createMeter(2, 2);
  meter.add(Float32Array.of(1), -5, 1);
  meter.add(Float32Array.of(0.5), 9, 1);
  expect(meter.read()).toEqual([1, 0.5]);
});
