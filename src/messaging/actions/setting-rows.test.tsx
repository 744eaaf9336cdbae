import { beforeEach, expect, test, vi } from 'vitest';
import { getToastIds } from '../../../tests/support/screen-store';
import { createTestStore } from '../../../tests/support/stage';
import { operatingSystem } from '../../core/operating-system';
import { settings } from '../../data/settings';
import { closeToast } from '../../state/toasts';
import { appearanceRows, privacyRows, type ToggleRow } from './setting-rows';

/** What the main process and the item store keep. */
const kept = vi.hoisted(() => new Map<string, unknown>());
vi.mock('../../shell/page/connection', () => {
  const set = (name: string, value: unknown) => void kept.set(name.replace('set', 'get'), value);
  return {
    send: set,
    request: async (...call: [string, unknown]) => set(...call),
    requestSync: (name: string) => kept.get(name),
  };
});
vi.mock('../../data/item-store', () => ({
  Storage: {
    get: (id: string, initial: unknown) => kept.get(id) ?? initial,
    put: async (id: string, value: unknown) => void kept.set(id, value),
  },
}));

beforeEach(() => {
  operatingSystem.fill({ platform: 'linux', release: '' });
  globalThis.inboxStore = createTestStore();
  kept.clear();
  getToastIds().forEach(closeToast);
});

const toggle = (title: string) =>
  [...privacyRows, ...appearanceRows]
    .filter((row): row is ToggleRow => 'toggle' in row)
    .find(row => row.getTitle() === title)
    ?.toggle();

test.each([
  ['Microphone', [true, true], [false, false]],
  ['Microphone', [false, false], [true, false]],
  ['Voice and Video Calls', [true, true], [true, false]],
  ['Voice and Video Calls', [false, false], [true, true]],
])('%s turns microphone and calls from %j to %j', async (title, before, after) => {
  const both = [settings.mediaPermissions, settings.callMediaPermissions] as const;
  await Promise.all(both.map((setting, index) => setting.set(before[index] === true)));
  await toggle(title);
  expect(both.map(setting => setting.get())).toEqual(after);
});

test.each([
  ['Shear Old Social Group Messages', [['restartNeeded'], ['restartNeeded']]],
  ['Run In Background', [[], ['restartNeeded']]],
])('%s says when it needs a restart: turned on, then off', async (title, toasts) => {
  for (const expected of toasts) {
    await toggle(title);
    expect(getToastIds()).toEqual(expected);
    getToastIds().forEach(closeToast);
  }
});
