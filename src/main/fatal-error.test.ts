import { beforeEach, expect, test, vi } from 'vitest';
import { setupGlobalErrorHandler } from './fatal-error';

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
  setupGlobalErrorHandler(Promise.resolve({ showMessageBox, writeClipboard }));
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
