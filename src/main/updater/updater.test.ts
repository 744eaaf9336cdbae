/*
 * Runs the updater against a fake clock, a mocked client and the real dialogs, whose message box
 * is answered from a list of button labels. Before each test a version is announced; the test then
 * starts the updater, may let the clock tick, and compares the messages shown and the calls made.
 * The updater keeps its state in module variables, so it is loaded afresh each time, together with
 * the module that it reads the announced version from.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MessageBoxOptions } from '../../shell/main/shell';
import { load } from '../locale';
import type { UpdateClient } from './client';
import { createUpdateDialogs } from './dialogs';
import type { UpdaterSurroundings } from './updater';

const locale = load({ appLocale: 'en', logger: console });
/**
 * As long as the updater's own interval, so advancing by it fires one more check.
 */
const TICK_MS = 6000;

let updater: typeof import('./updater');
let announce: (version: string) => void;

beforeEach(async () => {
  vi.useFakeTimers();
  // What the user declined is forgotten only when the program ends.
  vi.resetModules();
  updater = await import('./updater');
  // Must come after the reset, like the updater itself, or the version would be announced to a
  // copy of the module that the updater does not read.
  ({ setLastestRelease: announce } = await import('../latest-release'));
  announce('v1.1.0');
});
afterEach(() => {
  // Clears the interval while the clock is still the fake one that made it.
  updater.stop();
  vi.useRealTimers();
});

/** The user presses these buttons one after the other; "Escape" is a key. */
function prepare(answers: string[] = [], changes: Partial<UpdaterSurroundings> = {}) {
  const showMessageBox = vi.fn(async ({ buttons, cancelButton }: MessageBoxOptions) => {
    const answer = answers.shift() ?? 'Escape';
    // The error box names no cancel button, so "Escape" gives 0 there, its OK. A label that the
    // box lacks gives -1, which counts as no consent.
    return answer === 'Escape' ? (cancelButton ?? 0) : buttons.indexOf(answer);
  });
  const release = { version: '1.1.0', platform: '', archive: '', size: 0, sha256: '' };
  const client = {
    currentVersion: '1.0.0',
    checkForUpdates: vi.fn(async () => release),
    downloadUpdate: vi.fn<UpdateClient['downloadUpdate']>(async () => {}),
  };
  const quitAndInstall = vi.fn();
  const surroundings: UpdaterSurroundings = {
    userConfig: { get: () => undefined },
    hasMainWindow: () => true,
    client,
    dialogs: createUpdateDialogs(showMessageBox, locale, 'https://mivra.example'),
    lastUpdateFailed: false,
    quitAndInstall,
    ...changes,
  };
  const shown = () => showMessageBox.mock.calls.map(([{ message }]) => message);
  return { surroundings, client, quitAndInstall, shown };
}

const OFFER = 'There is a new version of Mivra available.';
const READY = 'Update has been downloaded.';

test('a new version is offered, fetched and started', async () => {
  const { surroundings, client, quitAndInstall, shown } = prepare(['Download', 'Restart Mivra']);
  await updater.start(surroundings);
  expect(shown()).toEqual([OFFER, READY]);
  expect(client.downloadUpdate).toHaveBeenCalledOnce();
  expect(quitAndInstall).toHaveBeenCalledOnce();
  await expect(updater.start(surroundings)).rejects.toThrow('already been initialized');
});

test.each(['Later', 'Escape'])('%s ends the offers until the program ends', async answer => {
  const { surroundings, client, shown } = prepare([answer]);
  await updater.start(surroundings);
  await vi.advanceTimersByTimeAsync(3 * TICK_MS);
  // Stopping permits another start but does not undo the refusal, so both runs together show one
  // offer.
  updater.stop();
  await updater.start(surroundings);
  expect(shown()).toEqual([OFFER]);
  expect(client.downloadUpdate).not.toHaveBeenCalled();
});

test.each(['Later', 'Escape'])('%s leaves the restart to the user', async answer => {
  const { surroundings, quitAndInstall, shown } = prepare(['Download', answer]);
  await updater.start(surroundings);
  await vi.advanceTimersByTimeAsync(3 * TICK_MS);
  expect(shown()).toEqual([OFFER, READY]);
  expect(quitAndInstall).not.toHaveBeenCalled();
});

test.each([
  ['none was announced', '', {}],
  ['the announced one runs', 'v1.0.0', {}],
  ['the user wants none', 'v1.1.0', { userConfig: { get: () => false } }],
])('the release server is not asked while %s', async (_reason, announced, changes) => {
  announce(announced);
  const { surroundings, client } = prepare([], changes);
  await updater.start(surroundings);
  // When 1.0.0 is announced, it is not newer than itself. When the user wants none, `start`
  // returns before it sets a timer.
  await vi.advanceTimersByTimeAsync(TICK_MS);
  expect(client.checkForUpdates).not.toHaveBeenCalled();
});

test('a failed download is told, and offered again', async () => {
  const { surroundings, client, quitAndInstall, shown } = prepare(['Download', 'OK']);
  client.downloadUpdate.mockRejectedValue(new Error('no line'));
  await expect(updater.start(surroundings)).rejects.toThrow('no line');
  expect(shown()).toEqual([OFFER, expect.stringMatching(/failed to update.*mivra\.example/)]);
  // The timer was set before the first check failed, so this tick offers again. The answers are
  // used up by then, so "Escape" declines.
  await vi.advanceTimersByTimeAsync(TICK_MS);
  expect(shown().slice(2)).toEqual([OFFER]);
  expect(quitAndInstall).not.toHaveBeenCalled();
});

test('a version that gave way to this one is told once, and not offered at once again', async () => {
  const { surroundings, shown } = prepare(['OK'], { lastUpdateFailed: true });
  await updater.start(surroundings);
  // The failure put the offers off, so neither the first check nor this tick adds a message.
  await vi.advanceTimersByTimeAsync(TICK_MS);
  expect(shown()).toEqual([expect.stringContaining('failed to update')]);
});
