/**
 * Takes out of a photo what it tells besides its picture: where it was taken, when, with what and by whom. The picture
 * itself stays as it is, bit by bit, and upright.
 */
import { concatUInt8Array } from '../../../core/concat-bytes';
import { crc32 } from '../../../core/crc32';
import { sniffImageType } from '../image-type';

/**
 * Each gives the parts of a file that the picture needs. What follows the picture's end is none of them: phones put films
 * there, and some editors leave what was cut off.
 */
const FORMATS: Readonly<Record<string, (file: Uint8Array) => Iterable<Uint8Array>>> = {
  'image/jpeg': readJpeg,
  'image/png': readPng,
  'image/webp': readWebp,
};

/** Other formats keep all that they hold. What comes back stays as it is when the user changes the file. */
export async function removeMetadata(photo: Blob): Promise<Blob> {
  const file = new Uint8Array(await photo.arrayBuffer());
  const parts = FORMATS[sniffImageType(file) ?? '']?.(file) ?? [file];
  return new Blob([...parts] as BlobPart[], { type: photo.type });
}

const JPEG_END = 0xd9;
/** Programs add notes of many kinds. These say how the colours are meant. */
const JPEG_NOTES_KEPT = /^(JFIF|ICC_PROFILE|Adobe)/;

function* readJpeg(file: Uint8Array): Generator<Uint8Array> {
  yield file.subarray(0, 2);
  for (let start = findJpegMarker(file, 2); start < file.length; ) {
    const marker = file[start + 1] ?? 0;
    if (marker === JPEG_END) {
      yield file.subarray(start, start + 2);
      return;
    }
    const end = findJpegMarker(file, start + 2 + readNumber(file, start + 2, 2));
    const isNote = (marker & 0xf0) === 0xe0 || marker === 0xfe;
    const note = readText(file, start + 4, 11);
    if (isNote && note.startsWith('Exif')) {
      const exif = keepOrientation(file.subarray(start + 10, end));
      yield Uint8Array.of(0xff, marker, 0, exif.length + 8);
      yield file.subarray(start + 4, start + 10);
      yield exif;
    } else if (!isNote || JPEG_NOTES_KEPT.test(note)) {
      yield file.subarray(start, end);
    }
    start = end;
  }
}

/** The compressed picture before it holds the same byte, followed by one of a few others. */
function findJpegMarker(file: Uint8Array, from: number): number {
  for (let at = file.indexOf(0xff, from); at >= 0; at = file.indexOf(0xff, at + 1)) {
    const next = file[at + 1] ?? 0;
    const isRestart = next >= 0xd0 && next <= 0xd7;
    if (next !== 0 && next !== 0xff && !isRestart) {
      return at;
    }
  }
  return file.length;
}

/** What must be there, then colours and animation. */
const PNG_CHUNKS_KEPT = /^([A-Z]|tRNS|gAMA|cHRM|sRGB|iCCP|cICP|acTL|fcTL|fdAT)/;

function* readPng(file: Uint8Array): Generator<Uint8Array> {
  yield file.subarray(0, 8);
  for (let start = 8, type = ''; start < file.length && type !== 'IEND'; ) {
    const end = start + 12 + readNumber(file, start, 4);
    type = readText(file, start + 4, 4);
    if (type === 'eXIf') {
      const exif = keepOrientation(file.subarray(start + 8, end - 4));
      const named = concatUInt8Array(file.subarray(start + 4, start + 8), exif);
      yield concatUInt8Array(toBytes(exif.length), named, toBytes(crc32(named)));
    } else if (PNG_CHUNKS_KEPT.test(type)) {
      yield file.subarray(start, end);
    }
    start = end;
  }
}

const WEBP_CHUNKS_KEPT = /^(VP8|ALPH|ANIM|ANMF|ICCP)/;
/** Of the flags that say which chunks there are. */
const WEBP_METADATA_FLAGS = 0b1100;

/** Browsers don't turn these. */
function readWebp(file: Uint8Array): Uint8Array[] {
  const parts = [file.subarray(0, 12)];
  for (let start = 12; start < file.length; ) {
    const length = readNumber(file, start + 4, 4, true);
    const end = start + 8 + length + (length % 2);
    if (WEBP_CHUNKS_KEPT.test(readText(file, start, 4))) {
      parts.push(file.subarray(start, end));
    }
    start = end;
  }
  const clean = concatUInt8Array(...parts);
  clean.set(toBytes(clean.length - 8).reverse(), 4);
  if (readText(clean, 12, 4) === 'VP8X') {
    clean[20] = (clean[20] ?? 0) & ~WEBP_METADATA_FLAGS;
  }
  return [clean];
}

const ORIENTATION_TAG = 0x112;
const UPRIGHT = 1;

/** The shortest record that says how the picture is turned. */
function keepOrientation(exif: Uint8Array): Uint8Array {
  const isLittleEndian = exif[0] === 0x49;
  const read = (at: number, length: number) => readNumber(exif, at, length, isLittleEndian);
  const directory = read(4, 4);
  const entries = Array.from({ length: read(directory, 2) }, (_, at) => directory + 2 + at * 12);
  const entry = entries.find(at => read(at, 2) === ORIENTATION_TAG);
  const orientation = entry === undefined ? UPRIGHT : read(entry + 8, 2);
  const head = [0x4d, 0x4d, 0, 42, 0, 0, 0, 8];
  return Uint8Array.of(...head, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0);
}

/** Beyond the end of the bytes there are zeros: a file may be cut off and still show something. */
function readNumber(bytes: Uint8Array, at: number, length: number, isLittleEndian = false): number {
  const digits = Array.from({ length }, (_, index) => bytes[at + index] ?? 0);
  return (isLittleEndian ? digits.reverse() : digits).reduce((sum, digit) => sum * 256 + digit, 0);
}

const readText = (bytes: Uint8Array, at: number, length: number) =>
  String.fromCharCode(...bytes.subarray(at, at + length));

const toBytes = (number: number) =>
  Uint8Array.of(number >>> 24, number >>> 16, number >>> 8, number);
