/** Languages run from left to right or the other way. What others write must not turn round what stands around it. */

export const isRightToLeft = (locale: string): boolean => ['ar', 'fa', 'he'].includes(locale);

/** They would turn round the rest of every sentence that the name stands in. */
const DIRECTION_OVERRIDES = /[\u202A-\u202E\u2066-\u2069]/g;

/** For each name that comes from others. */
export const removeDirectionOverrides = (name: string): string =>
  name.replace(DIRECTION_OVERRIDES, '');

/** Neither a blank, nor an accent alone, nor what is never drawn. */
const VISIBLE = /[^\p{Cc}\p{Cf}\p{Cs}\p{M}\p{Z}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** As people call themselves. Who has a name that nobody sees has none, and is shown by their id. */
export const cleanPersonalName = (name: string): string =>
  VISIBLE.test(name) ? removeDirectionOverrides(name) : '';

/** The blocks of such scripts, and the mark that counts as a letter of theirs. */
const RIGHT_TO_LEFT_LETTERS =
  /[\u0590-\u08FF\u200F\uFB1D-\uFDFF\uFE70-\uFEFC\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u;

/** Lets it stand in a sentence that runs from left to right. */
export const isolateDirection = (text: string): string =>
  RIGHT_TO_LEFT_LETTERS.test(text) ? isolate(text) : text;

export const isolate = (text: string): string => `\u2068${text}\u2069`;

/** Each by itself: else the first one would decide the order of all. */
export const joinNames = (names: readonly string[]): string =>
  names.map(isolateDirection).join(', ');
