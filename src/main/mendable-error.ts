/** What keeps the program from starting and the user can mend. Its texts say how, in the user's language. */
import { setupi18n } from '../core/i18n';
import type { TranslationKey } from '../core/page-globals';
import { loadSystemLocale } from './locale';
import { plainConsole } from './plain-console';

export class MendableError extends Error {
  readonly title: string;

  constructor(text: TranslationKey, substitutions: readonly string[], cause: unknown) {
    const { name, messages } = loadSystemLocale(plainConsole);
    const i18n = setupi18n(name, messages);
    super(i18n(text, substitutions), { cause });
    this.title = i18n('cannotStart');
  }
}
