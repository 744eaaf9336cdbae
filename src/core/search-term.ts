/** Turns what somebody types into a search box into a query for the full-text index of messages. */

/** All of ASCII's but the backslash. */
const PUNCTUATION = /[!-/:-@[\]-`{-~]/g;
const OPERATORS = new Set(['and', 'or', 'not', 'near']);

/** Every word finds what begins with it. Gives the empty text when no word is left. */
export function cleanSearchTerm(text: string): string {
  return text
    .toLowerCase()
    .replace(PUNCTUATION, ' ')
    .split(/\s+/)
    .filter(word => word && !OPERATORS.has(word))
    .map(word => `${word}*`)
    .join(' ');
}
