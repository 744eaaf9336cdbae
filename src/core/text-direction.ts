/** Languages run from left to right or the other way. A name must not turn round the sentence that it stands in. */

import { turnsDirection } from './received-text';

export const isRightToLeft = (locale: string): boolean => ['ar', 'fa', 'he'].includes(locale);

/** The blocks of such scripts, and the mark that counts as a letter of theirs. */
const RIGHT_TO_LEFT_LETTERS =
  /[\u0590-\u08FF\u200F\uFB1D-\uFDFF\uFE70-\uFEFC\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u;

/** Lets it stand in a sentence that runs from left to right. */
export const isolateDirection = (text: string): string =>
  RIGHT_TO_LEFT_LETTERS.test(text) || turnsDirection(text) ? isolate(text) : text;

export const isolate = (text: string): string => `\u2068${text}\u2069`;

const RIGHT_TO_LEFT_MARK = '\u200F';

/** Each by itself, and all in the direction of the window's language: else the first one would decide the order. */
export const joinNames = (names: readonly string[]): string =>
  isRightToLeft(i18n.getLocale())
    ? RIGHT_TO_LEFT_MARK + names.map(isolate).join(', ')
    : names.map(isolateDirection).join(', ');
