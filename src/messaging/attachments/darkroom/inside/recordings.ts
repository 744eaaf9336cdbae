/** How loud a recording is. Only a few packets at a time are decoded, however long it lasts. */
import { type AudioSample, AudioSampleSink } from 'mediabunny';
import type { SoundReport } from '../channel';
import { createMeter } from './loudness';
import { openMedia } from './media';

/** Seconds. Of a longer one only the length is known. */
const MOST_HEARD = 15 * 60;

export async function describeSound(recording: Blob, barCount: number): Promise<SoundReport> {
  const input = openMedia(recording);
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track || !(await track.canDecode())) {
      throw new Error('A recording cannot be played');
    }
    const duration = Math.max(0, await track.computeDuration());
    const peaks =
      duration > MOST_HEARD
        ? undefined
        : await measure(new AudioSampleSink(track).samples(), duration, barCount);
    return { duration, peaks: peaks ?? Array(barCount).fill(0) };
  } finally {
    input.dispose();
  }
}

/** Gives nothing for one that goes on and on, whatever length it tells. */
async function measure(
  samples: AsyncIterable<AudioSample>,
  duration: number,
  barCount: number,
): Promise<number[] | undefined> {
  const meter = createMeter(duration, barCount);
  let heard = 0;
  try {
    for await (const sample of samples) {
      const { numberOfFrames, numberOfChannels, timestamp, sampleRate } = sample;
      for (let planeIndex = 0; planeIndex < numberOfChannels; planeIndex += 1) {
        const channel = new Float32Array(numberOfFrames);
        sample.copyTo(channel, { planeIndex, format: 'f32-planar' });
        meter.add(channel, timestamp, sampleRate);
      }
      sample.close();
      heard += sample.duration;
      if (heard > MOST_HEARD) {
        return undefined;
      }
    }
  } catch (error) {
    console.info('The rest of a recording is damaged:', error);
  }
  return meter.read();
}
