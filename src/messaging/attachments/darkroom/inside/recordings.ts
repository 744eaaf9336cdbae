/** How loud a recording is. Only a few packets at a time are decoded, however long it lasts. */
import { type AudioSample, AudioSampleSink } from 'mediabunny';
import type { SoundReport } from '../channel';
import { createMeter } from './loudness';
import { openMedia, tryPlayer } from './media';

/** Seconds. Of a longer one only the length is known. */
const LONGEST = 15 * 60;
/** Seconds. Of a longer bar only its beginning is heard. */
const MOST_OF_A_BAR = 1;

export async function describeSound(recording: Blob, barCount: number): Promise<SoundReport> {
  const heard = await listen(recording, barCount).catch(error =>
    console.info('The player may know more kinds of recordings than we do:', error),
  );
  const duration = await tryPlayer(recording);
  if (!heard && !Number.isFinite(duration)) {
    throw new Error('A recording cannot be played');
  }
  return heard ?? { duration, peaks: Array(barCount).fill(0) };
}

async function listen(recording: Blob, barCount: number): Promise<SoundReport> {
  const input = openMedia(recording);
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track || !(await track.canDecode())) {
      throw new Error('A recording cannot be decoded');
    }
    const duration = Math.max(0, await track.computeDuration());
    const peaks =
      duration <= LONGEST
        ? await measure(new AudioSampleSink(track), duration, barCount)
        : undefined;
    return { duration, peaks: peaks ?? Array(barCount).fill(0) };
  } finally {
    input.dispose();
  }
}

/** Gives nothing for one that sounds for longer than it tells. */
async function measure(
  sink: AudioSampleSink,
  duration: number,
  barCount: number,
): Promise<number[] | undefined> {
  const meter = createMeter(duration, barCount);
  const barLength = duration / barCount;
  const isHeardWhole = barLength <= MOST_OF_A_BAR;
  let patience = 2 * barCount * MOST_OF_A_BAR;
  try {
    for (let bar = 0; bar < (isHeardWhole ? 1 : barCount); bar += 1) {
      const start = bar * barLength;
      const samples = isHeardWhole ? sink.samples() : sink.samples(start, start + MOST_OF_A_BAR);
      for await (const sample of samples) {
        for (const channel of readChannels(sample)) {
          meter.add(channel, sample.timestamp, sample.sampleRate);
        }
        patience -= sample.duration;
        sample.close();
        if (patience < 0) {
          return undefined;
        }
      }
    }
  } catch (error) {
    console.info('The rest of a recording is damaged:', error);
  }
  return meter.read();
}

function* readChannels(sample: AudioSample): Generator<Float32Array> {
  for (let planeIndex = 0; planeIndex < sample.numberOfChannels; planeIndex += 1) {
    const channel = new Float32Array(sample.numberOfFrames);
    sample.copyTo(channel, { planeIndex, format: 'f32-planar' });
    yield channel;
  }
}
