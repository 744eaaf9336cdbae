/** What we need to know of a WebM. It consists of elements, each with a name, a length and its content. */

const MARK = [0x1a, 0x45, 0xdf, 0xa3];
const TRACK = 0xae;
/** Bytes. No real track needs fewer to describe itself. */
const SHORTEST_TRACK = 16;
/** Several times as many as six megabytes hold by chance. */
const MAX_SHORT_TRACKS = 10_000;

/** Fails for one with myriads of empty tracks: a browser makes room for all of them when only its length is asked. */
export function isWebm(content: Uint8Array): boolean {
  if (!MARK.every((byte, index) => content[index] === byte)) {
    return false;
  }
  let shortTracks = 0;
  for (let at = content.indexOf(TRACK); at >= 0; at = content.indexOf(TRACK, at + 1)) {
    shortTracks += readNumber(content, at + 1, true).value < SHORTEST_TRACK ? 1 : 0;
    if (shortTracks > MAX_SHORT_TRACKS) {
      throw new Error('A WebM has too many tracks');
    }
  }
  return true;
}

/** A block with what belongs to it. */
const BLOCK_GROUP = 0xa0;
/** Elements that hold others. Some are written before their length is known, so all are simply entered. */
const OUTER_ELEMENTS = [0x18538067, 0x1654ae6b, TRACK, 0x1f43b675, BLOCK_GROUP];
const TRACK_NUMBER = 0xd7;
const TRACK_TYPE = 0x83;
const PICTURES = 1;
const BLOCKS = [0xa3, 0xa1];
/** In the flags of a block: it holds several pictures. */
const LACING = 0b110;

export function findEndOfFirstPicture(webm: Uint8Array): number {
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
