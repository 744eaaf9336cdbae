import { beforeEach, expect, test, vi } from 'vitest';
import { createEnd, encodeMp3, type SoundPiece } from './encode-mp3';

const PIECE_SECONDS = 0.01;

const onBegin = vi.fn();
beforeEach(() => onBegin.mockClear());

/** A tone, as a microphone gives it. */
async function* play(seconds: number, sampleRate: number): AsyncGenerator<SoundPiece> {
  const numberOfFrames = sampleRate * PIECE_SECONDS;
  for (let index = 0; index < seconds / PIECE_SECONDS; index += 1) {
    yield {
      ...{ numberOfFrames, sampleRate, close: () => {} },
      timestamp: index * PIECE_SECONDS * 1e6,
      copyTo: samples =>
        (samples as Float32Array).forEach((_, frame, all) => {
          all[frame] = Math.sin((2 * Math.PI * 440 * frame) / sampleRate);
        }),
    };
  }
}

test.each([48_000, 44_100, 16_000])('sound at %i Hz becomes an MP3 of its length', async rate => {
  const { parts, duration } = await encodeMp3(play(2, rate), onBegin, () => false);
  const bytes = Buffer.concat(parts);
  expect(duration).toBeCloseTo(2);
  expect(onBegin).toHaveBeenCalledOnce();
  // The mark of a frame.
  expect([bytes[0], (bytes[1] ?? 0) & 0xe0]).toEqual([0xff, 0xe0]);
  expect(bytes.length / 16_000).toBeCloseTo(2, 0);
});

test('a microphone that gave nothing gives no file', async () => {
  expect(await encodeMp3(play(0, 48_000), onBegin, () => false)).toEqual({
    parts: [],
    duration: 0,
  });
  expect(onBegin).not.toHaveBeenCalled();
});

test('what was said before the end is encoded however long it waits, and nothing else', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 5000 });
  const end = createEnd();
  // The first piece comes at once, and all others when the user has long ended it.
  expect(end.isBefore({ timestamp: 0 })).toBe(false);
  vi.setSystemTime(9000);
  end.setTo(6500);
  const { duration } = await encodeMp3(play(3, 16_000), onBegin, end.isBefore);
  vi.useRealTimers();
  expect(duration).toBeCloseTo(1.5);
});
