/** What the user sees when the database does not open: the error to copy, or a fresh start without the data. */
import { createHook } from '../../core/hook';
import { toLogText } from '../../core/log-text';
import type { Shell } from '../../shell/main/shell';

interface StartupFailureSurroundings
  extends Pick<Shell, 'showMessageBox' | 'writeClipboard' | 'showNotification'> {
  /** Closes the windows and deletes the account with all its files. */
  readonly eraseUserData: () => Promise<void>;
  readonly exit: (code: number) => void;
}

export const startupFailureSurroundings = createHook<StartupFailureSurroundings>(
  'surroundings of a failed database start',
);

export async function reportStartupFailure(
  error: unknown,
  messages: Readonly<Record<string, string>>,
): Promise<void> {
  console.error('Database startup error:', error);
  const { showMessageBox, writeClipboard, showNotification, eraseUserData, exit } =
    startupFailureSurroundings.get();
  const text = (key: string) => messages[key] ?? key;
  const detail = toLogText([error]);
  const choice = await showMessageBox({
    kind: 'error',
    message: text('databaseError'),
    detail,
    buttons: [text('copyErrorAndQuit'), text('clearAllData')],
    defaultButton: 0,
  });
  if (choice === 0) {
    await writeClipboard(`Database startup error:\n\n${detail}`);
  } else {
    const confirmed = await showMessageBox({
      kind: 'warning',
      message: text('clearAllData'),
      detail: text('clearAllDataAfterFailure'),
      buttons: [text('cancel'), text('clearAllData')],
      defaultButton: 0,
    });
    await showNotification(
      'mivra failed to start',
      'Start it from a terminal to see why, and report the problem.',
    ).catch(error => console.error('The notification of the failed start did not show:', error));
    if (confirmed === 1) {
      await eraseUserData();
    }
  }
  exit(1);
}
