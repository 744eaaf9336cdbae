/**
 * How long a recording really lasts, counted from what it holds. What a file says of its own length is its sender's choice: one
 * of 250 kilobytes can claim a second, and fill the memory with hours of silence once it is decoded.
 */
import { readMp4Tracks } from '../mp4-tracks';
import { isWebm } from '../webm';
import { measureMp3 } from './mp3';
import { measureAac } from './mp4';
import { measureOgg, measureWebm } from './ogg';
import { measureWav } from './wav';

/**
 * In seconds. Gives nothing for what is no ordinary recording, or one of another kind. Fails for one that must not even be asked
 * for its length.
 */
export function measureSound(content: Uint8Array): number | undefined {
  const tracks = readMp4Tracks(content);
  if (tracks.length > 0) {
    return measureAac(tracks);
  }
  const view = new DataView(content.buffer, content.byteOffset, content.byteLength);
  const measure = isWebm(content)
    ? measureWebm
    : ({ OggS: measureOgg, RIFF: measureWav }[readName(content)] ?? measureMp3);
  try {
    return measure(content, view);
  } catch (error) {
    if (error instanceof RangeError) {
      // It ends in the middle of what it tells of itself.
      return undefined;
    }
    throw error;
  }
}

const readName = (content: Uint8Array) => String.fromCharCode(...content.subarray(0, 4));
