/** The length of an MP4 that holds nothing but AAC, as phones record it. */
import { toHex } from '../../../core/encoding';
import type { Mp4Track } from '../mp4-tracks';

const SAMPLES_PER_PACKET = 1024;
/** By the number that stands for each. Others are for music, and its channels would need much more memory. */
const RATES: Readonly<Record<number, number>> = {
  3: 48_000,
  4: 44_100,
  5: 32_000,
  6: 24_000,
  7: 22_050,
  8: 16_000,
  11: 8000,
};
const MAX_CHANNELS = 2;
/** The plain one, and two that add what they leave out of it. */
const PROFILES = [2, 5, 29];

/** In hex digits: records in one another, each with its kind and its length, of which the last one tells of AAC. */
const DESCRIPTION =
  /^(..){32}65736473(..){4}03(80)*(..){4}04(80)*..40(..){12}05(80)*..(?<aac>....)/;

export function measureAac([track, otherTrack]: readonly Mp4Track[]): number | undefined {
  const [sound, otherSound] = track?.sounds ?? [];
  if (!track || !sound || otherTrack || otherSound) {
    return undefined;
  }
  const { aac = '' } = DESCRIPTION.exec(toHex(sound.subarray(0, 80)))?.groups ?? {};
  const bits = Number.parseInt(aac, 16);
  const rate = RATES[(bits >> 7) & 15];
  const isOrdinary = PROFILES.includes(bits >> 11) && ((bits >> 3) & 15) <= MAX_CHANNELS;
  return isOrdinary && rate ? (track.samples * SAMPLES_PER_PACKET) / rate : undefined;
}
