/*
 * Two promises of a setting are tested: a failed write leaves the old value, and a listener is
 * told only once the new value can be read. Both places where settings are kept are replaced by
 * doubles in memory, one for the main process and one for stored items.
 */
import { expect, test, vi } from 'vitest';
import { sleepFor } from '../core/promises';
import { createOrUpdateItem } from './items';
import type { StorageItem } from './records';
import { settings } from './settings';

/** A main process that takes its time. */
vi.mock('../shell/page/connection', () => {
  let isAllowed = false;
  const change = async (_name: string, value: boolean) => {
    // The delay tells waiting from not waiting: through send, a listener would run before the
    // value has changed.
    await sleepFor(1);
    isAllowed = value;
  };
  const send = (name: string, value: boolean) => void change(name, value);
  return { send, request: change, requestSync: () => isAllowed };
});

vi.mock('./items', () => {
  const stored = new Map<string, StorageItem>();
  return {
    createOrUpdateItem: vi.fn(async (item: StorageItem) => void stored.set(item.id, item)),
    getItemById: async (id: string) => stored.get(id) ?? null,
  };
});

test('a setting that cannot be stored stays as it was, however often it is switched', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  await settings.readReceipts.set(true);
  vi.mocked(createOrUpdateItem).mockRejectedValue(new Error('The disk is full'));
  // The three switches overlap, none waiting for the one before, and readReceipts must still end
  // at true.
  const switches = [false, true, false].map(settings.readReceipts.set);
  switches.push(...[true, false].map(settings.linkPreviews.set));
  const outcomes = await Promise.allSettled(switches);
  expect(outcomes.map(({ status }) => status)).not.toContain('fulfilled');
  expect([settings.readReceipts.get(), settings.linkPreviews.get()]).toEqual([true, false]);
});

test('whoever hears of a change reads the new value', async () => {
  const heard: boolean[] = [];
  settings.mediaPermissions.subscribe(() => heard.push(settings.mediaPermissions.get()));
  await settings.mediaPermissions.set(true);
  expect(heard).toEqual([true]);
});
