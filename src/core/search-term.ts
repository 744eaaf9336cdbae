/** Turns what somebody types into a search box into what is looked for. */

/** All of ASCII's but the backslash. */
const PUNCTUATION = /[!-/:-@[\]-`{-~]/g;
const OPERATORS = new Set(['and', 'or', 'not', 'near']);

/** A name without capitals, accents and punctuation, in any alphabet: what two ways of writing it have in common. */
export const toPlainName = (name: string): string =>
  name
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[\p{M}\p{P}\p{S}]/gu, '')
    .replace(/\s+/g, ' ')
    .trim();

/** For the full-text index of messages: every word finds what begins with it. Gives the empty text when no word is left. */
export function cleanSearchTerm(text: string): string {
  return text
    .toLowerCase()
    .replace(PUNCTUATION, ' ')
    .split(/\s+/)
    .filter(word => word && !OPERATORS.has(word))
    .map(word => `${word}*`)
    .join(' ');
}
