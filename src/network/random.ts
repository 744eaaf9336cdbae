/** Random choices that nobody can foresee: they decide which nodes see our traffic. */

const WORD_RANGE = 2 ** 32;

function randomBelow(limit: number): number {
  // Words past the last whole multiple of the limit would favour the low results.
  const fairRange = WORD_RANGE - (WORD_RANGE % limit);
  const word = new Uint32Array(1);
  do {
    crypto.getRandomValues(word);
  } while (Number(word[0]) >= fairRange);
  return Number(word[0]) % limit;
}

export function pickRandom<T>(items: readonly T[]): T | undefined {
  return items.length === 0 ? undefined : items[randomBelow(items.length)];
}

export function shuffled<T>(items: readonly T[]): T[] {
  const left = [...items];
  const result: T[] = [];
  while (left.length > 0) {
    result.push(...left.splice(randomBelow(left.length), 1));
  }
  return result;
}
