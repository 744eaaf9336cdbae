/** What others write can hold anything. It is stored in a form that harms no screen. */

/** What becomes part of the letter or emoji before it. */
const JOINING = String.raw`[\p{M}\p{Grapheme_Extend}\p{Emoji_Modifier}\u200D\u0E33\u0EB3]`;
/** Unicode's own limit for texts that shall be easy to handle. No language comes near it. */
const MOST_JOINING = 30;
const SURPLUS = new RegExp(`(${JOINING}{${MOST_JOINING}})${JOINING}+`, 'gu');

/** A window would stand still for minutes while it lays out an emoji with thousands of skin tones. */
export const cleanText = (text: string): string => text.replace(SURPLUS, '$1');

/** They would turn round the rest of every sentence that the name stands in. */
const DIRECTION_OVERRIDES = /[\u202A-\u202E\u2066-\u2069]/g;

/** Whether a text may run against its letters, and on beyond its own end. */
export const turnsDirection = (text: string): boolean => text.search(DIRECTION_OVERRIDES) >= 0;

/** For each name that comes from others. */
export const cleanName = (name: string): string => cleanText(name.replace(DIRECTION_OVERRIDES, ''));

/** Neither a blank, nor an accent alone, nor what is never drawn. */
const VISIBLE = /[^\p{Cc}\p{Cf}\p{Cs}\p{M}\p{Z}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** Gives an empty text for a name that nobody would see: for where something else can stand in. */
export const cleanVisibleName = (name: string): string =>
  VISIBLE.test(name) ? cleanName(name) : '';
