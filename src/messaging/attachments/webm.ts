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

/** Their names. Some write a block together with what belongs to it. */
const BLOCKS = [0xa3, 0xa1];
const BLOCK_GROUP = 0xa0;
/** They hold others. The length of some was unknown when they were written, so all are simply entered. */
const OUTER_ELEMENTS = [0x18538067, 0x1654ae6b, TRACK, 0x1f43b675, BLOCK_GROUP];
const TRACK_NUMBER = 0xd7;
const TRACK_TYPE = 0x83;
const PICTURES = 1;
const CODEC = 0x86;
const CODEC_DETAILS = 0x63a2;
/** What a block begins with: its track, its time, and flags, of which some say that it holds several packets. */
const BLOCK_HEAD = 4;
const LACING = 0b110;

export function findEndOfFirstPicture(webm: Uint8Array): number {
  const tracks = new Set<number | undefined>();
  let track: number | undefined;
  let groupEnd = 0;
  for (const { name, start, end } of readElements(webm)) {
    if (name === BLOCK_GROUP) {
      groupEnd = end;
    } else if (name === TRACK_NUMBER) {
      track = webm[start];
    } else if (name === TRACK_TYPE && webm[start] === PICTURES) {
      tracks.add(track);
    } else if (BLOCKS.includes(name) && tracks.has((webm[start] ?? 0) & 0x7f)) {
      if (isLaced(webm, start)) {
        break;
      }
      return Math.max(end, groupEnd);
    }
  }
  throw new Error('A film has no first picture');
}

/** Gives where the packets of a sound begin, the description of its codec first. Gives nothing for what holds more than that. */
export function findPackets(webm: Uint8Array, codec: string): number[] | undefined {
  const packets: number[] = [];
  let tracks = 0;
  for (const { name, start, end } of readElements(webm)) {
    tracks += name === TRACK ? 1 : 0;
    const isBlock = BLOCKS.includes(name);
    const isOther = name === CODEC && String.fromCharCode(...webm.subarray(start, end)) !== codec;
    if (tracks > 1 || isOther || (isBlock && isLaced(webm, start))) {
      return undefined;
    }
    if (isBlock || name === CODEC_DETAILS) {
      packets.push(isBlock ? start + BLOCK_HEAD : start);
    }
  }
  return packets;
}

const isLaced = (webm: Uint8Array, block: number) =>
  ((webm[block + BLOCK_HEAD - 1] ?? 0) & LACING) !== 0;

function* readElements(webm: Uint8Array) {
  for (let at = 0; at < webm.length; ) {
    const name = readNumber(webm, at);
    const length = readNumber(webm, name.end, true);
    const start = length.end;
    const end = start + length.value;
    yield { name: name.value, start, end };
    at = OUTER_ELEMENTS.includes(name.value) ? start : end;
  }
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
