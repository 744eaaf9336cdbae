/** What keeps the program from starting and the user can mend. Its texts say how, in the user's language. */
import { setupi18n } from '../core/i18n';
import type { TranslationKey } from '../core/page-globals';
import { DISK_FULL, hasCode } from './database/error-codes';
import { loadSystemLocale } from './locale';
import { plainConsole } from './plain-console';

export class MendableError extends Error {
  readonly title: string;

  /** A full disk has its own text, whatever it has hindered. */
  constructor(text: TranslationKey, substitutions: readonly string[], cause: unknown) {
    const { name, messages } = loadSystemLocale(plainConsole);
    const i18n = setupi18n(name, messages);
    const isDiskFull = hasCode(cause, ...DISK_FULL);
    super(isDiskFull ? i18n('databaseDiskFull') : i18n(text, substitutions), { cause });
    this.title = i18n('cannotStart');
  }
}
