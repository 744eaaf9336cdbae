import { expect, test } from 'vitest';
import { box, makeMp4, numbers } from '../../../tests/support/mp4';
import { concatUInt8Array } from '../../core/concat-bytes';
import { cutAfterFirstPicture } from './film-start';

/** With a length of one byte; 127 stands for an unknown one. */
const element = (id: number[], content: number[], length = content.length) => [
  ...id,
  0x80 | length,
  ...content,
];
const track = (number: number, type: number) =>
  element([0xae], [...element([0xd7], [number]), ...element([0x83], [type])]);
const block = (trackNumber: number, flags = 0x80) =>
  element([0xa3], [0x80 | trackNumber, 0, 0, flags, 1, 2, 3]);
const makeWebm = (...blocks: number[][]) =>
  Uint8Array.of(
    ...element([0x1a, 0x45, 0xdf, 0xa3], []),
    ...element([0x18, 0x53, 0x80, 0x67], [], 127),
    ...element([0x16, 0x54, 0xae, 0x6b], [...track(1, 2), ...track(2, 1)]),
    ...element([0x1f, 0x43, 0xb6, 0x75], [], 127),
    ...blocks.flat(),
  );

test('a WebM ends after its first picture, whatever sounds before', () => {
  const film = makeWebm(block(1), block(1), block(2), block(2));
  expect(cutAfterFirstPicture(film)).toEqual(makeWebm(block(1), block(1), block(2)));
});

test('what belongs to the picture stays with it', () => {
  const picture = block(2).with(0, 0xa1);
  const group = element([0xa0], [...picture, ...element([0x9b], [40])]);
  const film = makeWebm(block(1), group, block(2));
  expect(cutAfterFirstPicture(film)).toEqual(makeWebm(block(1), group));
});

test('an MP4 has one sample a track, and its first part', () => {
  const part = (samples: number) => box('moof', box('trun', numbers(0, samples)));
  const film = (samples: number) => concatUInt8Array(makeMp4(samples), part(samples));
  expect(cutAfterFirstPicture(concatUInt8Array(film(30), part(30)))).toEqual(film(1));
});

test.each([
  ['several pictures in one block', makeWebm(block(2, 0x82)), 'has no first picture'],
  ['no pictures', makeWebm(block(1)), 'has no first picture'],
  ['myriads of tracks', makeWebm(...Array(10_001).fill([0xae, 0x80])), 'has too many tracks'],
  ['another kind of film', new TextEncoder().encode('OggS, and so on'), 'is of no known kind'],
])('%s cannot be cut', (_what, film, reason) => {
  expect(() => cutAfterFirstPicture(film)).toThrow(reason);
});
