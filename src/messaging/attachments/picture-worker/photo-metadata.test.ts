import { expect, test } from 'vitest';
import { concatUInt8Array } from '../../../core/concat-bytes';
import { crc32 } from '../../../core/crc32';
import { removeMetadata } from './photo-metadata';

const text = (words: string) => Uint8Array.from(words, letter => letter.charCodeAt(0));
const bytes = (...values: (number | string)[]) =>
  concatUInt8Array(...values.map(it => (typeof it === 'string' ? text(it) : Uint8Array.of(it))));

/** Turned by a quarter, and taken at the jetty. */
const exif = bytes('II', 42, 0, 8, 0, 0, 0, 2, 0, 0x0f, 1, 2, 0, 5, 0, 0, 0, 'jett');
const entry = bytes(0x12, 1, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0);
const EXIF = bytes(...exif, ...entry, 'jetty');
const TURNED = bytes(
  'MM',
  0,
  42,
  0,
  0,
  0,
  8,
  0,
  1,
  1,
  0x12,
  0,
  3,
  0,
  0,
  0,
  1,
  0,
  6,
  0,
  0,
  0,
  0,
  0,
  0,
);

const segment = (marker: number, content: Uint8Array) =>
  bytes(0xff, marker, 0, content.length + 2, ...content);

const chunk = (type: string, content: Uint8Array) => {
  const named = bytes(...text(type), ...content);
  const sum = crc32(named);
  return bytes(0, 0, 0, content.length, ...named, sum >>> 24, sum >>> 16, sum >>> 8, sum);
};

const riff = (type: string, content: Uint8Array) =>
  bytes(type, content.length, 0, 0, 0, ...content, ...(content.length % 2 ? [0] : []));
const webp = (...chunks: Uint8Array[]) =>
  riff('RIFF', bytes('WEBP', ...concatUInt8Array(...chunks)));

const jpegStart = concatUInt8Array(bytes(0xff, 0xd8), segment(0xe0, text('JFIF\0')));
const jpegPicture = concatUInt8Array(
  segment(0xe2, text('ICC_PROFILE\0')),
  // With a stuffed byte and a restart, then a second scan.
  segment(0xda, text('scan')),
  bytes('data', 0xff, 0, 'data', 0xff, 0xd0, 'data'),
  segment(0xda, text('scan')),
  bytes('data', 0xff, 0xd9),
);
const pngStart = concatUInt8Array(bytes(0x89, 'PNG\r\n', 0x1a, '\n'), chunk('IHDR', text('size')));
const pngPicture = concatUInt8Array(
  chunk('iCCP', text('colours')),
  chunk('IDAT', text('data')),
  chunk('IEND', text('')),
);
const webpPicture = [riff('ICCP', text('colours')), riff('VP8 ', text('data'))];

test.each([
  [
    'JPEG',
    [
      jpegStart,
      segment(0xe1, bytes('Exif\0\0', ...EXIF)),
      segment(0xe1, text('http: jetty')),
      segment(0xfe, text('jetty')),
      jpegPicture,
      text('jetty'),
    ],
    [jpegStart, segment(0xe1, bytes('Exif\0\0', ...TURNED)), jpegPicture],
  ],
  [
    'PNG',
    [pngStart, chunk('eXIf', EXIF), chunk('tEXt', text('jetty')), pngPicture, text('jetty')],
    [pngStart, chunk('eXIf', TURNED), pngPicture],
  ],
  [
    'WebP',
    [
      webp(
        riff('VP8X', bytes(0x2c, 'size')),
        ...webpPicture,
        riff('EXIF', EXIF),
        riff('XMP ', text('jetty')),
      ),
    ],
    [webp(riff('VP8X', bytes(0x20, 'size')), ...webpPicture)],
  ],
  ['file of another kind', [text('jetty')], [text('jetty')]],
])(
  'a %s keeps its picture, its colours and its turn, and tells nothing else',
  async (_format, file, clean) => {
    const sent = await removeMetadata(new Blob(file as BlobPart[], { type: 'image/x' }));
    expect(sent.type).toBe('image/x');
    expect(new Uint8Array(await sent.arrayBuffer())).toEqual(concatUInt8Array(...clean));
  },
);
