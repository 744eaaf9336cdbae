import { expect, test } from 'vitest';
import { box, makeMp4, numbers } from '../../../tests/support/mp4';
import { block, element, makeWebm } from '../../../tests/support/webm';
import { concatUInt8Array } from '../../core/concat-bytes';
import { cutAfterFirstPicture } from './film-start';

const describeTrack = (number: number, type: number) => [
  ...element([0xd7], [number]),
  ...element([0x83], [type]),
];
const makeFilm = (...blocks: number[][]) =>
  makeWebm([describeTrack(1, 2), describeTrack(2, 1)], ...blocks);
const sound = block(1, [1, 2, 3]);
const picture = block(2, [1, 2, 3]);

test('a WebM ends after its first picture, whatever sounds before', () => {
  const film = makeFilm(sound, sound, picture, picture);
  expect(cutAfterFirstPicture(film)).toEqual(makeFilm(sound, sound, picture));
});

test('what belongs to the picture stays with it', () => {
  const group = element([0xa0], [...picture.with(0, 0xa1), ...element([0x9b], [40])]);
  expect(cutAfterFirstPicture(makeFilm(sound, group, picture))).toEqual(makeFilm(sound, group));
});

test('an MP4 has one sample a track, and its first part', () => {
  const part = (samples: number) => box('moof', box('trun', numbers(0, samples)));
  const film = (samples: number) => concatUInt8Array(makeMp4(samples), part(samples));
  expect(cutAfterFirstPicture(concatUInt8Array(film(30), part(30)))).toEqual(film(1));
});

test.each([
  ['several pictures in one block', makeFilm(block(2, [1], 0x82)), 'has no first picture'],
  ['no pictures', makeFilm(sound), 'has no first picture'],
  ['myriads of tracks', makeFilm(...Array(10_001).fill([0xae, 0x80])), 'has too many tracks'],
  ['another kind of film', new TextEncoder().encode('OggS, and so on'), 'is of no known kind'],
])('%s cannot be cut', (_what, film, reason) => {
  expect(() => cutAfterFirstPicture(film)).toThrow(reason);
});

test('countless tracks and blocks take no longer than others', () => {
  const film = Uint8Array.from(
    { length: 1_200_000 },
    (_, at) => (at < 600_000 ? element([0x83], [1]) : element([0xa3], [5]))[at % 3] ?? 0,
  );
  const startedAt = performance.now();
  expect(() => cutAfterFirstPicture(concatUInt8Array(makeFilm(), film))).toThrow();
  expect(performance.now() - startedAt).toBeLessThan(5000);
});
