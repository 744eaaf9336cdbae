/**
 * Cuts a film after its first picture. Browsers decode several ahead, for which the sizes in the header do not count: one of 250
 * kilobytes could fill the memory with them.
 */
import { keepFirstSamples } from './mp4-tracks';

const WEBM_MARK = 0x1a45dfa3;

/** Fails for a film of another kind than WebM and MP4, which no browser shows any more. */
export function cutAfterFirstPicture(film: Uint8Array): Uint8Array {
  return new DataView(film.buffer, film.byteOffset).getUint32(0) === WEBM_MARK
    ? film.subarray(0, findEndOfFirstPicture(film))
    : keepFirstSamples(film);
}

/** A block with what belongs to it. */
const BLOCK_GROUP = 0xa0;
/** Elements that hold others. Some are written before their length is known, so all are simply entered. */
const OUTER_ELEMENTS = [0x18538067, 0x1654ae6b, 0xae, 0x1f43b675, BLOCK_GROUP];
const TRACK_NUMBER = 0xd7;
const TRACK_TYPE = 0x83;
const PICTURES = 1;
const BLOCKS = [0xa3, 0xa1];
/** In the flags of a block: it holds several pictures. */
const LACING = 0b110;

function findEndOfFirstPicture(webm: Uint8Array): number {
  const tracks: (number | undefined)[] = [];
  let track: number | undefined;
  let groupEnd = 0;
  for (let at = 0; at < webm.length; ) {
    const id = readNumber(webm, at);
    const size = readNumber(webm, id.end, true);
    const start = size.end;
    const end = start + size.value;
    if (id.value === BLOCK_GROUP) {
      groupEnd = end;
    } else if (id.value === TRACK_NUMBER) {
      track = webm[start];
    } else if (id.value === TRACK_TYPE && webm[start] === PICTURES) {
      tracks.push(track);
    } else if (BLOCKS.includes(id.value) && tracks.includes((webm[start] ?? 0) & 0x7f)) {
      if ((webm[start + 3] ?? 0) & LACING) {
        break;
      }
      return Math.max(end, groupEnd);
    }
    at = OUTER_ELEMENTS.includes(id.value) ? start : end;
  }
  throw new Error('A film has no first picture');
}

/** The zeros before its first bit tell how many more bytes it has. That bit is part of a name, but not of a length. */
function readNumber(bytes: Uint8Array, at: number, isLength = false) {
  const first = bytes[at] ?? 0;
  const zeros = Math.clz32(first) - 24;
  const end = at + 1 + zeros;
  let value = isLength ? first & (0x7f >> zeros) : first;
  for (const byte of bytes.subarray(at + 1, end)) {
    value = value * 256 + byte;
  }
  return { value, end };
}
