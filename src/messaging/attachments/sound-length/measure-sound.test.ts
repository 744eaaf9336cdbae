import { expect, test } from 'vitest';
import { box, makeMp4, numbers } from '../../../../tests/support/mp4';
import { makeWav } from '../../../../tests/support/wav';
import { block, element, makeWebm } from '../../../../tests/support/webm';
import { concatUInt8Array } from '../../../core/concat-bytes';
import { encodeMp3 } from '../recording/encode-mp3';
import { measureSound } from './measure-sound';

const text = (words: string) => new TextEncoder().encode(words);
const repeat = (count: number, part: Uint8Array) =>
  concatUInt8Array(...Array<Uint8Array>(count).fill(part));
const MP3_FRAME = Uint8Array.from({ length: 72 }, (_, index) => [0xff, 0xe3, 0x18, 0][index] ?? 0);

/** Each packet in a page of its own. */
const makeOgg = (...packets: Uint8Array[]) =>
  concatUInt8Array(
    ...packets.flatMap(packet => [
      text('OggS'),
      new Uint8Array(22),
      Uint8Array.of(1, packet.length),
      packet,
    ]),
  );
const OPUS = concatUInt8Array(text('OpusHead'), Uint8Array.of(1, 1, 0, 0));
const VORBIS = concatUInt8Array(
  text('\u0001vorbis'),
  Uint8Array.of(0, 0, 0, 0, 1, 0x80, 0xbb, 0, 0),
  new Uint8Array(12),
  Uint8Array.of(0xb8),
);

/** AAC in one channel, 16,000 times a second. */
const AAC = box(
  'mp4a',
  new Uint8Array(28),
  box(
    'esds',
    numbers(0),
    Uint8Array.of(3, 0x80, 0x80, 0x80, 25, 0, 1, 0, 4, 17, 0x40, ...Array(12), 5, 2, 0x14, 0x08),
  ),
);
test('our own recordings are as long as they sound', async () => {
  async function* speak() {
    for (let piece = 0; piece < 100; piece += 1) {
      const copyTo = () => {};
      yield { numberOfFrames: 4800, sampleRate: 48_000, copyTo, close() {} };
    }
  }
  const { parts } = await encodeMp3(speak(), () => {});
  expect(measureSound(concatUInt8Array(...parts))).toBeCloseTo(10, 0);
});

test.each([
  ['the frames of an MP3 count, whatever the first one claims', repeat(100, MP3_FRAME), 7.2],
  [
    'its tags do not',
    concatUInt8Array(
      text('ID3\u0004'),
      Uint8Array.of(0, 0, 0, 0, 1, 2, ...Array(130)),
      repeat(10, MP3_FRAME),
    ),
    0.72,
  ],
  [
    'nothing else may stand between them',
    concatUInt8Array(repeat(5, MP3_FRAME), Uint8Array.of(1), repeat(5, MP3_FRAME)),
    undefined,
  ],
  // One packet of 20 ms, one of three times 60 ms.
  [
    'the packets of Opus say how long they are',
    makeOgg(OPUS, text('x'), text('\u001B\u0003')),
    0.2,
  ],
  [
    'those of Vorbis last for its longest block at most',
    makeOgg(VORBIS, text('x'), text('x')),
    0.043,
  ],
  [
    'so they do in a WebM',
    makeWebm(
      [[...element([0x86], text('A_OPUS')), ...element([0x63, 0xa2], OPUS)]],
      block(1, text('x')),
      block(1, text('\u001B\u0003')),
    ),
    0.2,
  ],
  ['an Ogg file of another kind has no length', makeOgg(text('\u007FFLAC')), undefined],
  ['the packets of AAC are alike', makeMp4(100, AAC), 6.4],
  ['an empty file has no length', new Uint8Array(), undefined],
])('%s', (_what, content, seconds) => {
  expect(measureSound(content)).toEqual(
    seconds === undefined ? undefined : expect.closeTo(seconds),
  );
});

test('a WAV lasts for as long as there are bytes, not as it claims', async () => {
  const wav = new Uint8Array(await makeWav(new Int16Array(4000), 8000).arrayBuffer());
  expect(measureSound(wav)).toBe(0.5);
  wav.fill(0xff, 40, 44);
  expect(measureSound(wav)).toBe(0.5);
});

test.each([
  ['samples', makeMp4(80_000_000)],
  ['samples behind a box of unknown name', concatUInt8Array(box('ABCD'), makeMp4(80_000_000))],
  ['parts of a film', makeMp4(0, box('trun', numbers(0, 80_000_000)))],
  [
    'samples for each chunk',
    makeMp4(1, box('stsc', numbers(0, 1, 1, 2 ** 31, 1)), box('stco', numbers(0, 9))),
  ],
  ['samples in several tracks', makeMp4(900, box('trak', box('stsz', numbers(0, 0, 900))))],
  ['repetitions', makeMp4(900, box('elst', numbers(0, 1000)))],
  [
    'chunks in tables that overlap',
    makeMp4(1, ...Array.from({ length: 100 }, (_, at) => box('stsc', numbers(0, 99 - at, 0)))),
  ],
])(
  'an MP4 that counts more %s than it can hold is not even asked for its length',
  (_what, content) => {
    expect(() => measureSound(content)).toThrow('counts more samples than it has');
  },
);
