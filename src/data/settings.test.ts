import { expect, test, vi } from 'vitest';
import { sleepFor } from '../core/promises';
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

test('whoever hears of a change reads the new value', async () => {
  const heard: boolean[] = [];
  settings.mediaPermissions.subscribe(() => heard.push(settings.mediaPermissions.get()));
  await settings.mediaPermissions.set(true);
  expect(heard).toEqual([true]);
});
