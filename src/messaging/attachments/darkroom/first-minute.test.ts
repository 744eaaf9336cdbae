import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/** What outlives a start. */
const items = vi.hoisted(() => new Map<string, unknown>());

vi.mock('../../../data/item-store', () => ({
  Storage: {
    get: (id: string) => items.get(id),
    put: async (id: string, value: unknown) => items.set(id, value),
    remove: async (id: string) => items.delete(id),
  },
}));

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

async function start() {
  vi.resetModules();
  const { beginFirstMinute, endFirstMinute, whenRested } = await import('./first-minute');
  await beginFirstMinute();
  const decode = vi.fn();
  whenRested().then(decode);
  await vi.advanceTimersByTimeAsync(0);
  return { decode, end: endFirstMinute };
}

test('after a start that ended at once nothing is decoded for a while', async () => {
  const first = await start();
  expect(first.decode).toHaveBeenCalled();
  // It crashes.
  vi.clearAllTimers();
  const { decode } = await start();
  expect(decode).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(3 * 60_000);
  expect(decode).toHaveBeenCalled();
  // Its first minute is over.
  const third = await start();
  expect(third.decode).toHaveBeenCalled();
  await third.end();
  expect((await start()).decode).toHaveBeenCalled();
});
