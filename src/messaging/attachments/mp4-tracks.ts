/**
 * The tracks of an MP4, by what its index counts. A browser makes room for all samples before it looks for the first: a file of
 * two kilobytes that counts a hundred million fills the memory when only its length is asked.
 */
import { concatUInt8Array } from '../../core/concat-bytes';

export interface Mp4Track {
  samples: number;
  chunks: number;
  samplesPerChunk: number;
  /** Each goes over all samples once more. */
  edits: number;
  /** What each of its kinds of sound begins with, if that is AAC or MP3. */
  readonly sounds: Uint8Array[];
}

/** In words of four bytes. The first one has the table's version. */
type ReadWord = (word: number) => number;

/** What each table changes. */
const TABLES: Readonly<Record<string, (track: Mp4Track, read: ReadWord) => Partial<Mp4Track>>> = {
  stsz: ({ samples }, read) => ({ samples: samples + read(2) }),
  stz2: ({ samples }, read) => ({ samples: samples + read(2) }),
  trun: ({ samples }, read) => ({ samples: samples + read(1) }),
  stco: ({ chunks }, read) => ({ chunks: chunks + read(1) }),
  co64: ({ chunks }, read) => ({ chunks: chunks + read(1) }),
  elst: ({ edits }, read) => ({ edits: edits + read(1) }),
  stsc: ({ samplesPerChunk }, read) => {
    let most = samplesPerChunk;
    for (let entry = 0; entry < read(1); entry += 1) {
      most = Math.max(most, read(3 + 3 * entry));
    }
    return { samplesPerChunk: most };
  },
};
const NAMES = new RegExp(`trak|mp4a|cmov|${Object.keys(TABLES).join('|')}`, 'g');

/** Gives none for another kind of file. Fails for one that counts more samples than it has bytes. */
export function readMp4Tracks(content: Uint8Array): readonly Mp4Track[] {
  const index = readIndex(content);
  const view = new DataView(index.buffer);
  const tracks: Mp4Track[] = [];
  for (const match of new TextDecoder('latin1').decode(index).matchAll(NAMES)) {
    const [name] = match;
    const last = tracks.at(-1);
    if (name === 'trak') {
      tracks.push({ samples: 0, chunks: 0, samplesPerChunk: 0, edits: 0, sounds: [] });
    } else if (name === 'mp4a') {
      last?.sounds.push(index.subarray(match.index + 4));
    } else if (last) {
      const read = (word: number) => view.getUint32(match.index + 4 + 4 * word);
      Object.assign(last, TABLES[name]?.(last, read));
    }
    // It may also be compressed, which no program does any more.
    if (name === 'cmov' || (last && countRooms(last) > content.length)) {
      throw new Error('An MP4 counts more samples than it has');
    }
  }
  return tracks;
}

const countRooms = ({ samples, chunks, samplesPerChunk, edits }: Mp4Track): number =>
  Math.max(samples * Math.max(1, edits), chunks * samplesPerChunk);

/** All but the samples themselves. */
function readIndex(content: Uint8Array): Uint8Array<ArrayBuffer> {
  const view = new DataView(content.buffer, content.byteOffset, content.byteLength);
  const boxes: Uint8Array[] = [];
  for (let start = 0; start + 8 <= content.length; ) {
    const name = String.fromCharCode(...content.subarray(start + 4, start + 8));
    if (!/^[a-z0-9 ]{4}$/.test(name)) {
      break;
    }
    const size = view.getUint32(start);
    // It has a longer number behind its name, or goes on to the end.
    const end =
      start + (size === 1 ? Number(view.getBigUint64(start + 8)) : size || content.length);
    if (end < start + 8) {
      break;
    }
    if (name !== 'mdat') {
      boxes.push(content.subarray(start, end));
    }
    start = end;
  }
  return concatUInt8Array(...boxes);
}
