import { expect, test } from 'vitest';
import { type PictureReport, reportChecks, type SoundReport } from './channel';

const size = { maxWidth: 2, maxHeight: 2 };
const print = { width: 2, height: 1, pixels: new Uint8ClampedArray(8) };
const picture: PictureReport = { width: 4000, height: 2000, prints: [print], mayMove: false };
const sound: SoundReport = { peaks: [0, 1], duration: 5 };

test('reports pass as they are, without what nobody asked for', () => {
  const chatty = { ...picture, prints: [print, print], name: 'x' };
  expect(reportChecks.describePicture(chatty, [size])).toEqual(picture);
  expect(reportChecks.describeSound(sound, 2)).toEqual(sound);
});

test.each([
  ['a picture without a size', { ...picture, width: Number.NaN }],
  ['one with a size in words', { ...picture, height: '2000' }],
  ['a missing print', { ...picture, prints: [] }],
  ['a print that is larger than its place', { ...picture, prints: [{ ...print, width: 3 }] }],
  ['one with other pixels than it says', { ...picture, prints: [{ ...print, height: 2 }] }],
  [
    'a file in its place',
    { ...picture, prints: [{ ...print, pixels: new Blob(['x'.repeat(8)]) }] },
  ],
  ['nothing', undefined],
])('%s is no report', (_what, report) =>
  expect(() => reportChecks.describeFilm(report as never, [size])).toThrow(TypeError),
);

test.each([
  ['another number of bars', { ...sound, peaks: [1] }],
  ['a bar that is higher than the highest', { ...sound, peaks: [0, 2] }],
  ['a length without end', { ...sound, duration: Number.POSITIVE_INFINITY }],
])('%s is no sound', (_what, report) =>
  expect(() => reportChecks.describeSound(report, 2)).toThrow(TypeError),
);
