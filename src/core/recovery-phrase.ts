/**
 * The recovery phrase: a seed as words of a list, three for every four bytes, and a checksum word at the end. A word's
 * value is its place in the list, so the list and its order are part of the format.
 */
import english from '../../mnemonic_languages/english.json';
import { crc32 } from './crc32';
import { fromHexToArray, toHex } from './encoding';

/** Its text is meant for the user. */
export class MnemonicError extends Error {
  override readonly name = 'MnemonicError';
}

interface MnemonicWordSet {
  /** So many letters at its beginning tell a word from all others. With 0 whole words count, and none is a checksum. */
  readonly prefixLen: number;
  readonly words: readonly string[];
  /** From the beginning of a word to its value. */
  readonly values: ReadonlyMap<string, number>;
}

export const MN_DEFAULT_WORDSET = 'english';

export const mnWords = new Map([[MN_DEFAULT_WORDSET, createWordSet(english, 3)]]);

export function createWordSet(words: readonly string[], prefixLen: number): MnemonicWordSet {
  const values = new Map(words.map((word, value) => [beginningOf(word, prefixLen), value]));
  return { prefixLen, words, values };
}

function beginningOf(word: string, prefixLen: number): string {
  return prefixLen > 0 ? word.slice(0, prefixLen) : word;
}

export const get_languages = (): string[] => [...mnWords.keys()];

function getWordSet(name: string): MnemonicWordSet {
  const wordSet = mnWords.get(name);
  if (!wordSet) {
    throw new MnemonicError(`There is no word list "${name}"`);
  }
  return wordSet;
}

/** Turns the hex text of a seed into its phrase. */
export function mnEncode(hex: string, wordsetName = MN_DEFAULT_WORDSET): string {
  const { words, prefixLen } = getWordSet(wordsetName);
  if (hex.length % 8 !== 0) {
    throw new MnemonicError(`Invalid input length: ${hex.length % 8}`);
  }
  const seed = fromHexToArray(hex);
  if (seed.length * 2 !== hex.length) {
    throw new MnemonicError('Invalid input: not a hex text');
  }
  const view = new DataView(seed.buffer);
  const n = words.length;
  const phrase: string[] = [];
  for (let offset = 0; offset < seed.length; offset += 4) {
    const x = view.getUint32(offset, true);
    const w1 = x % n;
    const w2 = (Math.floor(x / n) + w1) % n;
    const w3 = (Math.floor(x / n / n) + w2) % n;
    phrase.push(...[w1, w2, w3].map(value => words[value] as string));
  }
  if (prefixLen > 0) {
    phrase.push(checksumWord(phrase, prefixLen));
  }
  return phrase.join(' ');
}

/** People type line breaks, further blanks and capital letters into a phrase. */
export const normalizePhrase = (typed: string): string =>
  typed.trim().toLowerCase().replace(/\s+/g, ' ');

/** Turns a phrase into the hex text of its seed. Only the first letters of each word count. */
export function mnDecode(recoveryPhrase: string, wordsetName = MN_DEFAULT_WORDSET): string {
  const { words, prefixLen, values } = getWordSet(wordsetName);
  const hasChecksum = prefixLen > 0;
  const phrase = recoveryPhrase.trim().split(' ');
  const surplus = phrase.length % 3;
  if (phrase.length < 24 || (hasChecksum ? surplus === 2 : surplus > 0)) {
    throw new MnemonicError("You've entered too few words, please try again");
  }
  if (hasChecksum && surplus === 0) {
    throw new MnemonicError(
      'You seem to be missing the last word in your private key, please try again',
    );
  }
  const checksum = hasChecksum ? phrase.pop() : undefined;
  const n = words.length;
  const seed = new DataView(new ArrayBuffer((phrase.length / 3) * 4));
  const wordValue = (index: number) => {
    const value = values.get(beginningOf(phrase[index] as string, prefixLen));
    if (value === undefined) {
      throw new MnemonicError('invalid word in mnemonic');
    }
    return value;
  };
  for (let i = 0; i < phrase.length; i += 3) {
    const [w1, w2, w3] = [wordValue(i), wordValue(i + 1), wordValue(i + 2)];
    const x = w1 + n * ((n - w1 + w2) % n) + n * n * ((n - w2 + w3) % n);
    // Three words can stand for a little more than 32 bits; only the low ones are kept.
    seed.setUint32((i / 3) * 4, x, true);
  }
  if (
    checksum !== undefined &&
    beginningOf(checksumWord(phrase, prefixLen), prefixLen) !== beginningOf(checksum, prefixLen)
  ) {
    throw new MnemonicError(
      'Your private key could not be verified, please verify the checksum word',
    );
  }
  return toHex(seed.buffer);
}

/** One of the phrase's own words, which the beginnings of all of them choose. */
function checksumWord(phrase: readonly string[], prefixLen: number): string {
  const beginnings = phrase.map(word => beginningOf(word, prefixLen)).join('');
  return phrase[crc32(new TextEncoder().encode(beginnings)) % phrase.length] as string;
}
