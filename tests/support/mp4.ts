/** Small MP4 files, which are boxes within boxes. */
import { concatUInt8Array } from '../../src/core/concat-bytes';

export const box = (name: string, ...parts: Uint8Array[]): Uint8Array<ArrayBuffer> => {
  const content = concatUInt8Array(...parts);
  return concatUInt8Array(numbers(content.length + 8), new TextEncoder().encode(name), content);
};

/** Of four bytes each. */
export function numbers(...words: number[]): Uint8Array {
  const bytes = new DataView(new ArrayBuffer(4 * words.length));
  for (const [index, word] of words.entries()) {
    bytes.setUint32(4 * index, word);
  }
  return new Uint8Array(bytes.buffer);
}

/** One track of a thousand bytes. Its tables may tell something else. */
export const makeMp4 = (samples: number, ...tables: Uint8Array[]): Uint8Array<ArrayBuffer> =>
  concatUInt8Array(
    box('ftyp', numbers(0)),
    box('moov', box('trak', box('stsz', numbers(0, 0, samples)), ...tables)),
    box('mdat', new Uint8Array(1000)),
  );
