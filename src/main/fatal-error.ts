/** Turns a failure that nobody caught in the main process into a dialog and an exit. */
import { toLogText } from '../core/log-text';
import { createNotifications } from '../shell/main/notifications';
import { connectToSessionBus } from '../shell/main/session-bus';
import type { Shell } from '../shell/main/shell';
import type { LocaleMessages } from './locale';
import { MendableError } from './mendable-error';

let quitLabel = 'Quit';
let copyAndQuitLabel = 'Copy error and quit';

export function updateLocale(messages: LocaleMessages): void {
  quitLabel = messages.quit ?? quitLabel;
  copyAndQuitLabel = messages.copyErrorAndQuit ?? copyAndQuitLabel;
}

type Desktop = Pick<Shell, 'showMessageBox' | 'writeClipboard'>;
let desktop: Promise<Desktop> | undefined;

/** Its windows tell of failures from now on. */
export function reportFailuresIn(starting: Promise<Desktop>): void {
  desktop = starting;
}

export function setupGlobalErrorHandler(): void {
  let isHandling = false;
  const handle = async (what: string, error: unknown) => {
    console.error(`${what}:`, error);
    // A failure of the dialog itself must not open a second one.
    if (isHandling) {
      return;
    }
    isHandling = true;
    const [title, detail] =
      error instanceof MendableError ? [error.title, error.message] : [what, toLogText([error])];
    let spare: Shell | undefined;
    try {
      let shell = await desktop?.catch(() => undefined);
      if (!shell) {
        const { startSpareShell } = await import('./spare-shell');
        spare = await startSpareShell();
        shell = spare;
      }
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
      await spare?.quit();
    } catch {
      // As without a browser. Whoever started us from a menu sees no other line.
      const notifications = createNotifications(connectToSessionBus);
      await notifications.show({ title, body: detail, isSilent: false });
    } finally {
      process.exit(1);
    }
  };
  process.on('uncaughtException', error => handle('Unhandled Error', error));
  process.on('unhandledRejection', reason => handle('Unhandled Promise Rejection', reason));
}
