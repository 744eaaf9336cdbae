import { beforeEach, expect, test, vi } from 'vitest';
import { createNotifications } from '../shell/main/notifications';
import { reportFailuresIn, setupGlobalErrorHandler } from './fatal-error';
import { MendableError } from './mendable-error';
import { startSpareShell } from './spare-shell';

vi.mock('./spare-shell');
vi.mock('../shell/main/notifications');

const id = `c7${'ab'.repeat(32)}`;
const showMessageBox = vi.fn();
const writeClipboard = vi.fn();
const listeners = new Map<string | symbol, (reason: unknown) => Promise<void>>();

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  vi.spyOn(process, 'on').mockImplementation((name, listener) => {
    listeners.set(name, listener as never);
    return process;
  });
  reportFailuresIn(Promise.resolve({ showMessageBox, writeClipboard }));
  setupGlobalErrorHandler();
});

test.each([
  [
    'an error',
    Object.assign(new Error(), { stack: `Error: ${id}\n  at x` }),
    'Error: [REDACTED]\n  at x',
  ],
  ['an error without a stack', Object.assign(new Error('no'), { stack: undefined }), 'Error: no'],
  ['a plain value', `failed for ${id}`, 'failed for [REDACTED]'],
  ['nothing', undefined, 'undefined'],
])('%s that nobody caught is shown, copied and ends the process', async (_case, reason, detail) => {
  showMessageBox.mockResolvedValue(1);
  await listeners.get('unhandledRejection')?.(reason);
  expect(showMessageBox).toHaveBeenLastCalledWith({
    kind: 'error',
    message: 'Unhandled Promise Rejection',
    detail,
    buttons: ['Quit', 'Copy error and quit'],
    defaultButton: 0,
  });
  expect(writeClipboard).toHaveBeenLastCalledWith(`Unhandled Promise Rejection\n\n${detail}`);
  expect(process.exit).toHaveBeenCalledWith(1);
});

test('when the desktop itself fails, another one tells what the user can do', async () => {
  reportFailuresIn(Promise.reject(new Error('no desktop')));
  const quit = vi.fn();
  vi.mocked(startSpareShell).mockResolvedValue({ showMessageBox, quit } as never);
  showMessageBox.mockResolvedValue(0);
  await listeners.get('uncaughtException')?.(
    new MendableError('settingsNotReadable', ['a.json'], 0),
  );
  expect(showMessageBox).toHaveBeenLastCalledWith(
    expect.objectContaining({
      message: 'Mivra cannot start',
      detail: expect.stringMatching(/^The settings in a.json cannot be read/),
    }),
  );
  expect(quit).toHaveBeenCalled();
});

test('without a browser the desktop tells what the user can do', async () => {
  const failure = new Error('no browser');
  reportFailuresIn(Promise.reject(failure));
  vi.mocked(startSpareShell).mockRejectedValue(failure);
  const show = vi.fn();
  vi.mocked(createNotifications).mockReturnValue({ show } as never);
  await listeners.get('unhandledRejection')?.(new MendableError('browserMissing', [], failure));
  expect(show).toHaveBeenCalledWith(
    expect.objectContaining({
      title: 'Mivra cannot start',
      body: expect.stringContaining('Install Chromium'),
    }),
  );
  expect(process.exit).toHaveBeenLastCalledWith(1);
});
