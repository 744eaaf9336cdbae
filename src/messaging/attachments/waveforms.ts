/** The shape of a recording: how loud each part of it is. Made once for each file. */
import PQueue from 'p-queue';
import { DURATION } from '../../core/constants';
import { createPauses } from '../../core/promises';
import { Data } from '../../data/data';
import type { Waveform } from '../../state/surroundings';
import { decodeUnasked } from './decode-unasked';
import { measureSound } from './sound-length/measure-sound';

/** Seconds. Decoding a longer one would fill the memory. */
const MAX_AUDIO_DURATION = (15 * DURATION.MINUTES) / DURATION.SECONDS;
/** Enough to see how loud it is, and a fifth of the memory of what is heard. */
const SAMPLE_RATE = 8000;
/** Keeps silence from being divided by nothing. */
const ALMOST_NOTHING = 1e-23;

/** A chat may be full of recordings, and a decoded one is large. */
const computations = new PQueue({ concurrency: 8 });
/** By URL and number of bars. */
const underWay = new Map<string, Promise<Waveform>>();

/** The key names the file across restarts; the URL of its decrypted content is another one each time. */
export function computePeaks(url: string, barCount: number, fileKey: string): Promise<Waveform> {
  const name = `${url}:${barCount}`;
  const computing =
    underWay.get(name) ??
    computations
      .add(() => findOrCompute(url, barCount, `cacheKey${fileKey}:${barCount}`))
      .finally(() => underWay.delete(name));
  underWay.set(name, computing);
  return computing;
}

async function findOrCompute(url: string, barCount: number, key: string): Promise<Waveform> {
  const known = (await Data.getLRUCache(key)) as Waveform | null;
  if (known) {
    return known;
  }
  const response = await fetch(url);
  const recording = await response.blob();
  const waveform = await decodeUnasked(recording, () => compute(recording, url, barCount));
  await Data.setLRUCache({ key, value: waveform });
  return waveform;
}

async function compute(recording: Blob, url: string, barCount: number): Promise<Waveform> {
  const content = await recording.arrayBuffer();
  // Of some kinds nobody knows before they are decoded how long they really are.
  const realDuration = measureSound(new Uint8Array(content)) ?? Number.POSITIVE_INFINITY;
  const duration = await readDuration(url);
  const audio = realDuration <= MAX_AUDIO_DURATION && (await decode(content));
  const peaks = audio ? await measureLoudness(audio, barCount) : Array<number>(barCount).fill(0);
  // Browsers write no length into what they record, and then know none.
  return { peaks, duration: [duration, realDuration].find(Number.isFinite) ?? 0 };
}

function readDuration(url: string): Promise<number> {
  const audio = document.createElement('audio');
  return new Promise((resolve, reject) => {
    audio.preload = 'metadata';
    audio.onloadedmetadata = () => resolve(audio.duration);
    audio.onerror = () =>
      reject(new Error(`An audio file cannot be read: ${audio.error?.message}`));
    audio.src = url;
  });
}

/** Gives nothing for a damaged one, of which the browser may still play a part. */
async function decode(content: ArrayBuffer): Promise<AudioBuffer | undefined> {
  const context = new OfflineAudioContext(1, 1, SAMPLE_RATE);
  return context.decodeAudioData(content).catch(() => undefined);
}

/** Of each bar the root mean square over all channels; the loudest bar is 1. */
export async function measureLoudness(
  audio: Pick<AudioBuffer, 'length' | 'numberOfChannels' | 'getChannelData'>,
  barCount: number,
): Promise<number[]> {
  const channels = Array.from({ length: audio.numberOfChannels }, (_, channel) =>
    audio.getChannelData(channel),
  );
  const levels: number[] = [];
  const pauseIfDue = createPauses();
  for (let bar = 0; bar < barCount; bar += 1) {
    const start = Math.ceil((bar * audio.length) / barCount);
    const end = Math.ceil(((bar + 1) * audio.length) / barCount);
    let sum = 0;
    for (const samples of channels) {
      for (let index = start; index < end; index += 1) {
        const sample = samples[index] as number;
        sum += sample * sample;
      }
    }
    levels.push(Math.sqrt(sum / Math.max(1, (end - start) * channels.length)));
    await pauseIfDue();
  }
  const loudest = Math.max(ALMOST_NOTHING, ...levels);
  return levels.map(level => level / loudest);
}
