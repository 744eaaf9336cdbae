/**
 * Files of a few kilobytes that fill the memory, or keep a machine busy, once somebody decodes them. Each is sound enough for
 * decoders to begin with it.
 */
import { deflateSync } from 'node:zlib';
import { concatUInt8Array } from '../../src/core/concat-bytes';
import { crc32 } from '../../src/core/crc32';
import { fromHexToArray } from '../../src/core/encoding';

export interface FileOfOthers {
  readonly contentType: string;
  readonly data: Uint8Array;
}

export const makeHostileFiles = (): Record<string, FileOfOthers> => ({
  // Tables that tell of more than there is: the largest numbers for which browsers make room.
  'keyframes.mp4': makeFilm({ tables: { stss: numbers(0, 2 ** 29 - 2, 1) } }),
  'delays.mp4': makeFilm({ tables: { ctts: numbers(0, 2 ** 28 - 2, 1, 0) } }),
  'samples.mp4': makeFilm({ tables: { stsz: numbers(0, 1, 2 ** 27) } }),
  'samples.m4a': {
    ...makeFilm({ tables: { stsz: numbers(0, 1, 2 ** 27) } }),
    contentType: 'audio/mp4',
  },
  // It shows its picture to whoever looks only for that, and ends players.
  'half-keyframes.mp4': makeFilm({ tables: { stps: numbers(0, 2 ** 30 - 2, 1) } }),
  'first-picture.mp4': makeFilm({ picture: makeKeyframe(16_383, 500_000) }),
  'pixels.jpg': makeJpeg(16_000),
  'frames.gif': makeGif(20_000),
});

/** Some 20 kilobytes that keep the darkroom busy for ten seconds, and are no larger than what it takes. */
export const makeSlowPicture = (): FileOfOthers => makeGif(1000, 512);

export const makeHonestFiles = (): Record<string, FileOfOthers> => ({
  'street.mp4': makeFilm({ title: 'Amselstraße 5, postcode 20095, trunk in the stss' }),
  'small.png': makePng(300),
});

const bytes = (...values: number[]) => Uint8Array.from(values);
const text = (words: string) => new TextEncoder().encode(words);

/** Of four bytes each. */
function numbers(...words: number[]): Uint8Array {
  const view = new DataView(new ArrayBuffer(4 * words.length));
  for (const [index, word] of words.entries()) {
    view.setUint32(4 * index, word);
  }
  return new Uint8Array(view.buffer);
}

/** Of VP8. All zeros are grey wherever one looks; decoders want some for each part of the picture. */
function makeKeyframe(side: number, zeros: number): Uint8Array {
  const tag = 0x10 | ((zeros / 2) << 5);
  const size = [side & 255, side >> 8];
  const start = bytes(tag, tag >> 8, tag >> 16, 0x9d, 0x01, 0x2a, ...size, ...size);
  return concatUInt8Array(start, new Uint8Array(zeros));
}

interface Film {
  readonly title?: string;
  readonly picture?: Uint8Array;
  /** In place of the honest ones, or beside them. */
  readonly tables?: Readonly<Record<string, Uint8Array>>;
}

/** An MP4, which is boxes within boxes. It shows one picture for a second. */
function makeFilm({ title = '', picture = makeKeyframe(240, 8000), tables }: Film): FileOfOthers {
  const side = 240;
  const upright = [0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000];
  const type = box('ftyp', text('isom'), numbers(0));
  const format = [numbers(0, 1, 0, 0, 0, 0, (side << 16) | side, 0x480000, 0x480000, 0)];
  const samples = {
    stsd: concatUInt8Array(
      numbers(0, 1),
      box('vp08', ...format, bytes(0, 1), new Uint8Array(32), bytes(0, 24, 255, 255)),
    ),
    stts: numbers(0, 1, 1, 1000),
    stsc: numbers(0, 1, 1, 1, 1),
    stsz: numbers(0, 0, 1, picture.length),
    stco: numbers(0, 1, type.length + 8),
    ...tables,
  };
  const data = concatUInt8Array(
    type,
    box('mdat', picture),
    box(
      'moov',
      box(
        'mvhd',
        numbers(0, 0, 0, 1000, 1000, 0x10000, 0x1000000, 0, 0, ...upright, ...Array(6), 2),
      ),
      box('udta', box('titl', numbers(0), text(title))),
      box(
        'trak',
        box('tkhd', numbers(3, 0, 0, 1, 0, 1000, 0, 0, 0, 0, ...upright, side << 16, side << 16)),
        box(
          'mdia',
          box('mdhd', numbers(0, 0, 0, 1000, 1000, 0)),
          box('hdlr', numbers(0, 0), text('vide'), new Uint8Array(13)),
          box(
            'minf',
            box('vmhd', numbers(1, 0, 0)),
            box('dinf', box('dref', numbers(0, 1), box('url ', numbers(1)))),
            box('stbl', ...Object.entries(samples).map(([name, table]) => box(name, table))),
          ),
        ),
      ),
    ),
  );
  return { contentType: 'video/mp4', data };
}

function box(name: string, ...parts: Uint8Array[]): Uint8Array {
  const content = concatUInt8Array(...parts);
  return concatUInt8Array(numbers(content.length + 8), text(name), content);
}

/** Black, with a bit a pixel. */
function makePng(side: number): FileOfOthers {
  const chunk = (name: string, content: Uint8Array) => {
    const named = concatUInt8Array(text(name), content);
    return concatUInt8Array(numbers(content.length), named, numbers(crc32(named)));
  };
  const rows = new Uint8Array(side * (1 + Math.ceil(side / 8)));
  const data = concatUInt8Array(
    numbers(0x89504e47, 0x0d0a1a0a),
    chunk('IHDR', concatUInt8Array(numbers(side, side), bytes(1, 0, 0, 0, 0))),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', bytes()),
  );
  return { contentType: 'image/png', data };
}

/** Grey, since the decoder takes what is missing for zeros. */
function makeJpeg(side: number): FileOfOthers {
  const segment = (marker: number, ...content: number[]) =>
    bytes(0xff, marker, 0, content.length + 2, ...content);
  const size = [side >> 8, side];
  // Of a code with one bit, which stands for zero.
  const code = [1, ...Array(16).fill(0)];
  const data = concatUInt8Array(
    bytes(0xff, 0xd8),
    segment(0xdb, 0, ...Array(64).fill(1)),
    segment(0xc0, 8, ...size, ...size, 1, 1, 0x11, 0),
    segment(0xc4, 0, ...code),
    segment(0xc4, 0x10, ...code),
    segment(0xda, 1, 1, 0, 0, 63, 0),
    bytes(0, 0, 0, 0, 0xff, 0xd9),
  );
  return { contentType: 'image/jpeg', data };
}

/** Each frame has one pixel, which is red. */
function makeGif(frames: number, side = 1): FileOfOthers {
  const frame = '21f90400010000002c0000000001000100000202440100';
  const data = fromHexToArray(`47494638396101000100800000ff0000000000${frame.repeat(frames)}3b`);
  data.set([side, side >> 8, side, side >> 8], 6);
  return { contentType: 'image/gif', data };
}
