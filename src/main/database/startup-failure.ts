/** What the user sees when the database does not open: what is wrong, what to do and, where nothing else helps, a fresh start. */
import { createHook } from '../../core/hook';
import { toLogText } from '../../core/log-text';
import type { TranslationKey } from '../../core/page-globals';
import type { Shell } from '../../shell/main/shell';
import { DAMAGED, DISK_FULL, hasCode, WRONG_KEY } from './error-codes';

interface StartupFailureSurroundings
  extends Pick<Shell, 'showMessageBox' | 'writeClipboard' | 'showNotification'> {
  readonly closeMainWindow: () => Promise<void>;
  /** Closes the windows and deletes the account with all its files. */
  readonly eraseUserData: () => Promise<void>;
  /** Starts the program anew, which then asks for the password. */
  readonly askForPassword: () => void;
  readonly exit: (code: number) => void;
}

export const startupFailureSurroundings = createHook<StartupFailureSurroundings>(
  'surroundings of a failed database start',
);

/** What each text tells of, by the beginning of the error's code: SQLite's, the system's or that of Node.js. */
const CAUSES: readonly (readonly [text: TranslationKey, codes: readonly string[]])[] = [
  ['databaseKeyWrong', [WRONG_KEY]],
  ['databaseDamaged', [DAMAGED]],
  ['databaseDiskFull', DISK_FULL],
  ['databaseDiskFails', ['SQLITE_IOERR', 'EIO']],
  ['databaseInUse', ['SQLITE_BUSY', 'SQLITE_LOCKED']],
  ['databaseModuleMismatch', ['ERR_DLOPEN_FAILED']],
  [
    'databaseNotAccessible',
    ['SQLITE_CANTOPEN', 'SQLITE_READONLY', 'SQLITE_PERM', 'EACCES', 'EPERM', 'EROFS'],
  ],
];

/** With these the account is well: nobody may be led to erase it. */
const PASSING: ReadonlySet<TranslationKey | undefined> = new Set([
  'databaseDiskFails',
  'databaseDiskFull',
  'databaseInUse',
  'databaseModuleMismatch',
  'databaseNotAccessible',
]);

/** The text that says what is wrong and what to do. */
function findCause(error: unknown): TranslationKey | undefined {
  return CAUSES.find(([, codes]) => hasCode(error, ...codes))?.[0];
}

export async function reportStartupFailure(
  error: unknown,
  messages: Readonly<Record<string, string>>,
): Promise<void> {
  console.error('Database startup error:', error);
  const { showMessageBox, writeClipboard, showNotification, ...program } =
    startupFailureSurroundings.get();
  // It would only say that something went wrong, and stand in the way of whoever tells what.
  await program.closeMainWindow();
  const text = (key: TranslationKey) => messages[key] ?? key;
  const cause = findCause(error);
  const stack = toLogText([error]);
  const choice = await showMessageBox({
    kind: 'error',
    message: text('databaseError'),
    detail: cause ? `${text(cause)}\n\n${stack}` : stack,
    buttons: [
      text('copyErrorAndQuit'),
      ...(PASSING.has(cause) ? [] : [text('clearAllData')]),
      // Older settings, as out of a backup, know nothing of one that was set since.
      ...(cause === 'databaseKeyWrong' ? [text('passwordViewTitle')] : []),
    ],
    defaultButton: 0,
  });
  if (choice === 2) {
    program.askForPassword();
    return;
  }
  if (choice === 0) {
    await writeClipboard(`Database startup error:\n\n${stack}`);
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
      await program.eraseUserData();
    }
  }
  program.exit(1);
}
