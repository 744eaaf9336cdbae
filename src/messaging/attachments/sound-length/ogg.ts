/** The length of an Ogg file with one stream of Opus or Vorbis, and of the Opus that browsers record. */
import { findPackets } from '../webm';

const PAGE_MARK = 0x4f676753;
const OPUS_MARK = 0x4f707573;
const VORBIS_MARK = 0x01766f72;

/** Decoders take what is rarer for music in many channels, which would need much more memory. */
const MAX_CHANNELS = 2;
const MAX_RATE = 48_000;

type MeasurePacket = (start: number) => number;

export function measureOgg(content: Uint8Array, view: DataView): number | undefined {
  const stream = view.getUint32(14);
  let measurePacket: MeasurePacket | undefined;
  let isNewPacket = true;
  let seconds = 0;
  for (let page = 0; page < content.length; ) {
    if (view.getUint32(page) !== PAGE_MARK || view.getUint32(page + 14) !== stream) {
      return undefined;
    }
    const lengthCount = view.getUint8(page + 26);
    let position = page + 27 + lengthCount;
    for (const length of content.subarray(page + 27, position)) {
      if (isNewPacket && measurePacket) {
        seconds += measurePacket(position);
      } else if (isNewPacket) {
        measurePacket = readHeader(view, position);
        if (!measurePacket) {
          return undefined;
        }
      }
      position += length;
      // A packet goes on after a part of the greatest length.
      isNewPacket = length < 255;
    }
    page = position;
  }
  return seconds;
}

export function measureWebm(content: Uint8Array, view: DataView): number | undefined {
  const [header, ...packets] = findPackets(content, 'A_OPUS') ?? [];
  const measurePacket = header === undefined ? undefined : readHeader(view, header);
  return measurePacket && packets.reduce((seconds, at) => seconds + measurePacket(at), 0);
}

function readHeader(view: DataView, start: number): MeasurePacket | undefined {
  const mark = view.getUint32(start);
  if (mark === OPUS_MARK && view.getUint8(start + 9) <= MAX_CHANNELS) {
    return position => measureOpusPacket(view, position);
  }
  const rate = mark === VORBIS_MARK ? view.getUint32(start + 12, true) : 0;
  if (rate > 0 && rate <= MAX_RATE && view.getUint8(start + 11) <= MAX_CHANNELS) {
    const longestBlock = 2 ** (view.getUint8(start + 28) >> 4);
    return () => longestBlock / 2 / rate;
  }
  return undefined;
}

/** In milliseconds, for speech, for both together, and for music. */
const OPUS_FRAMES = [
  [10, 20, 40, 60],
  [10, 20, 10, 20],
  [2.5, 5, 10, 20],
] as const;

/** The first byte tells how long its frames are, and how many there are; for more than two the next one does. */
function measureOpusPacket(view: DataView, start: number): number {
  const first = view.getUint8(start);
  const kind = first >> 3;
  const lengths = OPUS_FRAMES[kind < 12 ? 0 : kind < 16 ? 1 : 2];
  const count = [1, 2, 2, 0][first & 3] || view.getUint8(start + 1) & 63;
  return ((lengths[kind & 3] ?? 0) * count) / 1000;
}
