import { expect, test, vi } from 'vitest';
import { Data } from '../../data/data';
import { computePeaks, measureLoudness } from './waveforms';

vi.mock('../../data/data');
vi.mock('./decode-unasked', () => ({
  decodeUnasked: (_content: Blob, decode: () => Promise<unknown>) => decode(),
}));

const record = (...channels: number[][]) => ({
  length: channels[0]?.length ?? 0,
  numberOfChannels: channels.length,
  getChannelData: (channel: number) => Float32Array.from(channels[channel] ?? []),
});

test.each([
  ['the loudest bar is 1', record([0.5, -0.5, 0.25, 0.25]), [1, 0.5]],
  ['all channels count', record([1, 1, 0, 0], [1, 1, 1, -1]), [1, Math.SQRT1_2]],
  ['silence stays silent', record([0, 0, 0, 0]), [0, 0]],
  ['bars take what is left over', record([1, 1, 1]), [1, 1]],
  ['there may be fewer samples than bars', record([1]), [1, 0]],
])('%s', async (_what, audio, peaks) => {
  const measured = await measureLoudness(audio, 2);
  expect(measured.map(peak => Math.fround(peak))).toEqual(peaks.map(Math.fround));
});

test.each([
  ['a minute', 60, [1]],
  ['hours', 7200, [0]],
])(
  'of a recording that lasts for %s, and tells of a second, only a short one is decoded',
  async (name, seconds, peaks) => {
    vi.mocked(Data.getLRUCache).mockResolvedValue(null);
    vi.stubGlobal('document', {
      createElement: () => ({
        duration: 1,
        set src(_url: string) {
          queueMicrotask(() =>
            (this as unknown as HTMLAudioElement).onloadedmetadata?.(new Event('')),
          );
        },
      }),
    });
    vi.stubGlobal(
      'OfflineAudioContext',
      class {
        decodeAudioData = async () => record([0.5]);
      },
    );
    // A thousand bytes a second.
    const frame = Uint8Array.from({ length: 72 }, (_, index) => [0xff, 0xe3, 0x18, 0][index] ?? 0);
    const url = URL.createObjectURL(new Blob(Array(Math.round(seconds / 0.072)).fill(frame)));
    expect((await computePeaks(url, 1, name)).peaks).toEqual(peaks);
  },
);

test('a chat full of recordings is measured a few at a time, each of them once', async () => {
  const lookUps: ((waveform: object) => void)[] = [];
  vi.mocked(Data.getLRUCache).mockImplementation(
    () => new Promise(resolve => lookUps.push(resolve)),
  );
  const waveforms = Array.from({ length: 20 }, (_, index) =>
    computePeaks(`blob:${index % 10}`, 50, `${index % 10}`),
  );
  await expect.poll(() => lookUps).toHaveLength(8);
  lookUps[0]?.({ duration: 7 });
  expect(await waveforms[0]).toEqual({ duration: 7 });
  await expect.poll(() => lookUps).toHaveLength(9);
});
