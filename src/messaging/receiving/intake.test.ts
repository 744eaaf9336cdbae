import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DURATION } from '../../core/constants';
import { sleepFor } from '../../core/promises';
import { getAllFromCacheForSource } from './envelope-cache';
import { queueAllCachedFromSource } from './intake';

vi.mock('./envelope-cache', () => ({
  getAllFromCacheForSource: vi.fn(),
  giveUpAfterLastAttempt: async () => {},
}));

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a full cache leaves most of the time to others, however often a group gets a new key pair', async () => {
  const load = vi.mocked(getAllFromCacheForSource).mockImplementation(async () => {
    await sleepFor(5 * DURATION.SECONDS);
    return [];
  });
  for (let seconds = 0; seconds < 100; seconds += 1) {
    queueAllCachedFromSource('group');
    await vi.advanceTimersByTimeAsync(DURATION.SECONDS);
  }
  // The second one was due before anybody knew how long the first would take.
  expect(load).toHaveBeenCalledTimes(3);
});
