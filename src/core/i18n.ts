/** Translations: a key and its substitutions become a text in the user's language. */
import { log } from './log';
import type { TranslationFunction, TranslationKey } from './page-globals';
import { isolate, isolateDirection, isRightToLeft } from './text-direction';

/** How `Intl` and pages call the language of such a folder as "pt_BR". */
export const toLanguageTag = (locale: string): string => locale.replace('_', '-');

/** Some settings, as "de_DE@euro", give it an end that no locale may have: "de-DE-x-lvariant-euro". */
export function getSystemLocale(): string {
  // Every formatter knows it. This one is made in a moment, others take 30 ms.
  return new Intl.PluralRules().resolvedOptions().locale.replace(/-x-.*/, '');
}

/** The shortest stretch between two dollar signs that holds something and no line break. */
const PLACEHOLDER = /\$.+?\$/g;

export function setupi18n(
  locale: string,
  messages: Readonly<Record<string, string>>,
): TranslationFunction {
  if (!locale) {
    throw new Error('i18n: locale parameter is required');
  }
  if (!messages) {
    throw new Error('i18n: messages parameter is required');
  }

  const protect = isRightToLeft(locale) ? isolate : isolateDirection;

  function translate(key: TranslationKey, substitutions: string | readonly string[] = ''): string {
    const message = Object.hasOwn(messages, key) ? messages[key] : '';
    if (!message) {
      log.error(`i18n: Attempted to get translation for nonexistent key '${key}'`);
      return '';
    }
    const texts = typeof substitutions === 'string' ? [substitutions || undefined] : substitutions;
    let next = 0;
    return message.replace(PLACEHOLDER, placeholder => {
      next += 1;
      return protect(texts[next - 1] ?? placeholder);
    });
  }

  return Object.assign(translate, { getLocale: () => locale });
}
