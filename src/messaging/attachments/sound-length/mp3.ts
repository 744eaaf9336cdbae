/** The length of an MP3, frame by frame. */

/** Of layer III, for MPEG 1 and for the two versions after it. The first and the last stand for none. */
const KILOBITS_PER_SECOND = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0],
] as const;
const RATES = [44_100, 48_000, 32_000, 0] as const;

/** Sync, version, layer and rate are the same in all frames: a decoder looks for others inside of one that differs. */
const COMMON_BITS = 0xfffe0c00;
const LAYER_3 = 1;
const END_TAG = [0x54, 0x41, 0x47];

/** Gives nothing for a file that holds anything but MP3 frames between its tags. */
export function measureMp3(content: Uint8Array, view: DataView): number | undefined {
  let position = skipStartTag(content);
  let common: number | undefined;
  let seconds = 0;
  while (position + 4 <= content.length && !isEndTag(content, position)) {
    const header = view.getUint32(position);
    const frame = readFrame(header);
    common ??= header & COMMON_BITS;
    if (!frame || (header & COMMON_BITS) !== common) {
      return undefined;
    }
    position += frame.size;
    seconds += frame.seconds;
  }
  return common === undefined ? undefined : seconds;
}

function readFrame(header: number): { size: number; seconds: number } | undefined {
  const version = (header >>> 19) & 3;
  const isFirstVersion = version === 3;
  const kilobits = KILOBITS_PER_SECOND[isFirstVersion ? 0 : 1][(header >>> 12) & 15];
  const rate = (RATES[(header >>> 10) & 3] ?? 0) / (isFirstVersion ? 1 : version === 2 ? 2 : 4);
  if (
    header >>> 21 !== 0x7ff ||
    version === 1 ||
    ((header >>> 17) & 3) !== LAYER_3 ||
    !kilobits ||
    !rate
  ) {
    return undefined;
  }
  const samples = isFirstVersion ? 1152 : 576;
  const padding = (header >>> 9) & 1;
  return { size: Math.floor((samples * 125 * kilobits) / rate) + padding, seconds: samples / rate };
}

function skipStartTag(content: Uint8Array): number {
  const [i, d, three, , , , ...size] = content.subarray(0, 10);
  const hasTag = i === 0x49 && d === 0x44 && three === 0x33;
  return hasTag ? 10 + size.reduce((sum, byte) => sum * 128 + (byte & 127), 0) : 0;
}

const isEndTag = (content: Uint8Array, position: number): boolean =>
  position === content.length - 128 &&
  END_TAG.every((byte, index) => content[position + index] === byte);
