/**
 * The tracks of an MP4, by what its index counts. A browser makes room for all samples before it looks for the first: a file of
 * two kilobytes that counts a hundred million fills the memory when only its length is asked.
 */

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
  const tracks: Mp4Track[] = [];
  // Tables that lie in one another could be read for hours.
  let wordsRead = 0;
  /** Of the tracks before the last one. */
  let earlierRooms = 0;
  for (const { name, start } of findTables(content, NAMES)) {
    const last = tracks.at(-1);
    if (name === 'trak') {
      earlierRooms += countRooms(last);
      tracks.push({ samples: 0, chunks: 0, samplesPerChunk: 0, edits: 0, sounds: [] });
    } else if (name === 'mp4a') {
      last?.sounds.push(content.subarray(start));
    } else if (last) {
      const view = new DataView(content.buffer, content.byteOffset + start);
      const read = (word: number) => {
        wordsRead += 1;
        return view.getUint32(4 * word);
      };
      Object.assign(last, TABLES[name]?.(last, read));
    }
    const rooms = Math.max(wordsRead, earlierRooms + countRooms(tracks.at(-1)));
    // It may also be compressed, which no program does any more.
    if (name === 'cmov' || rooms > content.length) {
      throw new Error('An MP4 counts more samples than it has');
    }
  }
  return tracks;
}

const countRooms = (track: Mp4Track | undefined): number =>
  track
    ? Math.max(track.samples * Math.max(1, track.edits), track.chunks * track.samplesPerChunk)
    : 0;

/** Changes the file so that each track has one sample, and gives what is left of it. Fails for another kind of file. */
export function keepFirstSamples(content: Uint8Array): Uint8Array {
  if (readMp4Tracks(content).length === 0) {
    throw new Error('A film is of no known kind');
  }
  const view = new DataView(content.buffer, content.byteOffset);
  for (const { name, start } of findTables(content, /stsz|stz2|trun/g)) {
    const count = start + (name === 'trun' ? 4 : 8);
    view.setUint32(count, Math.min(1, view.getUint32(count)));
  }
  // What is recorded live comes in parts, each with tables of its own.
  const [, secondPart] = findTables(content, /moof/g);
  return content.subarray(0, secondPart && secondPart.start - 8);
}

/** Wherever one of the names stands outside of the samples. */
function* findTables(content: Uint8Array, names: RegExp) {
  const view = new DataView(content.buffer, content.byteOffset, content.byteLength);
  for (let box = 0; box + 8 <= content.length; ) {
    const kind = String.fromCharCode(...content.subarray(box + 4, box + 8));
    const size = view.getUint32(box);
    // It has a longer number behind its name, or goes on to the end.
    const end = box + (size === 1 ? Number(view.getBigUint64(box + 8)) : size || content.length);
    // Browsers pass over boxes of unknown names. Other kinds of files begin with one that would never end.
    const isKnown = /^[a-z0-9 ]{4}$/.test(kind);
    if (end < box + 8 || (!isKnown && end > content.length)) {
      return;
    }
    if (kind !== 'mdat') {
      const text = new TextDecoder('latin1').decode(content.subarray(box, end));
      for (const { 0: name, index } of text.matchAll(names)) {
        yield { name, start: box + index + 4 };
      }
    }
    box = end;
  }
}
