import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DURATION } from '../../core/constants';
import { sleepFor } from '../../core/promises';
import { OstrelService } from '../../core/schema';
import { getAllFromCacheForSource } from './envelope-cache';
import { handleRequest, queueAllCachedFromSource } from './intake';

vi.mock('./envelope-cache', () => ({
  getAllFromCacheForSource: vi.fn(),
  giveUpAfterLastAttempt: async () => {},
  addToCache: async (envelopes: readonly { readonly id: string }[]) =>
    new Set(envelopes.map(({ id }) => id)),
  /** All that happens to an envelope without content. */
  removeFromCache: () => sleepFor(5000),
}));

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('what a device that slept has to catch up with keeps no group waiting for its key pair', async () => {
  const load = vi.mocked(getAllFromCacheForSource).mockImplementation(async () => {
    await sleepFor(1);
    return [];
  });
  queueAllCachedFromSource('group');
  await vi.advanceTimersByTimeAsync(0);
  const { MIVRA_MESSAGE } = OstrelService.Envelope.Type;
  const backlog = OstrelService.Envelope.encode({ type: MIVRA_MESSAGE, timestamp: 1 }).finish();
  handleRequest(backlog, {}, 'hash');
  await vi.advanceTimersByTimeAsync(6 * DURATION.SECONDS);
  queueAllCachedFromSource('another group');
  await vi.advanceTimersByTimeAsync(DURATION.SECONDS);
  expect(load).toHaveBeenCalledTimes(2);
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
