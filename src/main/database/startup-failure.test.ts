import { expect, test, vi } from 'vitest';
import type { MessageBoxOptions } from '../../shell/main/shell';
import { reportStartupFailure, startupFailureSurroundings } from './startup-failure';

const messages = {
  databaseError: 'Database Error',
  copyErrorAndQuit: 'Copy error and quit',
  clearAllData: 'Clear Data',
  cancel: 'Cancel',
};

function fail(choices: number[], code?: string) {
  const surroundings = {
    showMessageBox: vi.fn(async () => choices.shift() ?? 0),
    writeClipboard: vi.fn(async () => {}),
    showNotification: vi.fn().mockRejectedValue(new Error('no window')),
    closeMainWindow: vi.fn(async () => {}),
    eraseUserData: vi.fn(async () => {}),
    askForPassword: vi.fn(),
    exit: vi.fn(),
  };
  startupFailureSurroundings.fill(surroundings);
  const error = Object.assign(new Error(`Broken at c7${'a'.repeat(64)}`), { code });
  return reportStartupFailure(error, messages).then(() => surroundings);
}

test('the error is copied without ids', async () => {
  const { showMessageBox, writeClipboard, eraseUserData, exit } = await fail([0]);
  expect(showMessageBox).toHaveBeenCalledWith(
    expect.objectContaining({
      message: 'Database Error',
      buttons: ['Copy error and quit', 'Clear Data'],
      defaultButton: 0,
    }),
  );
  expect(writeClipboard).toHaveBeenCalledWith(
    expect.stringMatching(/^Database startup error:\n\nError: Broken at \[REDACTED]/),
  );
  expect(eraseUserData).not.toHaveBeenCalled();
  expect(exit).toHaveBeenCalledExactlyOnceWith(1);
});

test.each([
  ['cancelled', 0, 0],
  ['confirmed', 1, 1],
])('the data goes only after a second question: %s', async (_answer, choice, erasures) => {
  const { eraseUserData, exit } = await fail([1, choice]);
  expect(eraseUserData).toHaveBeenCalledTimes(erasures);
  expect(exit).toHaveBeenCalledExactlyOnceWith(1);
});

test.each([
  ['SQLITE_NOTADB', 'databaseKeyWrong', 3],
  ['SQLITE_CORRUPT_INDEX', 'databaseDamaged', 2],
  ['SQLITE_IOERR_SHMSIZE', 'databaseDiskFull', 1],
  ['SQLITE_IOERR_READ', 'databaseDiskFails', 1],
  ['SQLITE_READONLY_DIRECTORY', 'databaseNotAccessible', 1],
  ['ERR_DLOPEN_FAILED', 'databaseModuleMismatch', 1],
])(
  '%s is told as %s, and who need not erase anything is not led to',
  async (code, text, buttons) => {
    const { showMessageBox } = await fail([0], code);
    const [[box]] = showMessageBox.mock.calls as unknown as [[MessageBoxOptions]];
    expect(box.detail).toContain(text);
    expect(box.buttons).toHaveLength(buttons);
  },
);
