import { expect, test, vi } from 'vitest';
import { sleepFor } from '../core/promises';
import { createOrUpdateItem } from './items';
import { settings } from './settings';

/** A main process that takes its time. */
vi.mock('../shell/page/connection', () => {
  let isAllowed = false;
  const change = async (_name: string, value: boolean) => {
    await sleepFor(1);
    isAllowed = value;
  };
  const send = (name: string, value: boolean) => void change(name, value);
  return { send, request: change, requestSync: () => isAllowed };
});

vi.mock('./items', () => ({ createOrUpdateItem: vi.fn() }));

test('a setting that cannot be stored stays as it was', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  await settings.readReceipts.set(true);
  vi.mocked(createOrUpdateItem).mockRejectedValue(new Error('The disk is full'));
  await expect(settings.readReceipts.set(false)).rejects.toThrow('full');
  await expect(settings.linkPreviews.set(true)).rejects.toThrow('full');
  expect([settings.readReceipts.get(), settings.linkPreviews.get()]).toEqual([true, false]);
});

test('whoever hears of a change reads the new value', async () => {
  const heard: boolean[] = [];
  settings.mediaPermissions.subscribe(() => heard.push(settings.mediaPermissions.get()));
  await settings.mediaPermissions.set(true);
  expect(heard).toEqual([true]);
});
