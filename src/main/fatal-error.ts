/** Turns a failure that nobody caught in the main process into a dialog and an exit. */
import { toLogText } from '../core/log-text';
import type { Shell } from '../shell/main/shell';
import type { LocaleMessages } from './locale';
import { plainConsole } from './plain-console';

let quitLabel = 'Quit';
let copyAndQuitLabel = 'Copy error and quit';

export function updateLocale(messages: LocaleMessages): void {
  quitLabel = messages.quit ?? quitLabel;
  copyAndQuitLabel = messages.copyErrorAndQuit ?? copyAndQuitLabel;
}

/** The dialog waits for the desktop to start; when that is what failed, the console has to do. */
export function setupGlobalErrorHandler(
  starting: Promise<Pick<Shell, 'showMessageBox' | 'writeClipboard'>>,
): void {
  let isHandling = false;
  const handle = async (title: string, error: unknown) => {
    // The log may be what failed.
    plainConsole.error(`${title}:`, error);
    console.error(`${title}:`, error);
    // A failure of the dialog itself must not open a second one.
    if (isHandling) {
      return;
    }
    isHandling = true;
    const detail = toLogText([error]);
    try {
      const shell = await starting;
      const choice = await shell.showMessageBox({
        kind: 'error',
        message: title,
        detail,
        buttons: [quitLabel, copyAndQuitLabel],
        defaultButton: 0,
      });
      if (choice === 1) {
        await shell.writeClipboard(`${title}\n\n${detail}`);
      }
    } finally {
      process.exit(1);
    }
  };
  process.on('uncaughtException', error => handle('Unhandled Error', error));
  process.on('unhandledRejection', reason => handle('Unhandled Promise Rejection', reason));
}
