import { expect, test, vi } from 'vitest';
import { Data } from '../../data/data';
import { develop } from './darkroom/darkroom';
import { computePeaks } from './waveforms';

vi.mock('../../data/data');
vi.mock('./darkroom/darkroom');

test('a new recording can be heard on a full disk, which keeps no waveform', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.mocked(Data.getLRUCache).mockResolvedValue(null);
  vi.mocked(Data.setLRUCache).mockRejectedValue(new Error('database or disk is full'));
  const waveform = { peaks: [1], duration: 7 };
  vi.mocked(develop).mockResolvedValue(waveform);
  expect(await computePeaks('data:,', 1, 'file')).toEqual(waveform);
});

test('a chat full of recordings is measured a few at a time, each of them once', async () => {
  vi.mocked(Data.getLRUCache).mockClear();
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
  vi.mocked(Data.getLRUCache).mockResolvedValue({ duration: 7 });
  for (const answer of lookUps) {
    answer({ duration: 7 });
  }
  await Promise.all(waveforms);
  expect(Data.getLRUCache).toHaveBeenCalledTimes(10);
});
