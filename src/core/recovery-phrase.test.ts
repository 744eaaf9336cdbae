import { expect, test } from 'vitest';
import words from '../../mnemonic_languages/english.json';
import {
  createWordSet,
  get_languages,
  mnDecode,
  mnEncode,
  mnWords,
  normalizePhrase,
} from './recovery-phrase';

test('longer phrases decode too, three words for every four bytes', () => {
  const seed = '12345678'.repeat(9);
  expect(mnEncode(seed).split(' ')).toHaveLength(28);
  expect(mnDecode(mnEncode(seed))).toBe(seed);
});

test.each([
  ['line breaks', (phrase: string) => phrase.replaceAll(' ', '\r\n')],
  ['two blanks', (phrase: string) => ` ${phrase.replaceAll(' ', '  ')} `],
  ['capital letters', (phrase: string) => phrase.toUpperCase()],
])('a phrase typed with %s is the same phrase', (_form, write) => {
  const phrase = mnEncode('12345678'.repeat(8));
  expect(normalizePhrase(write(phrase))).toBe(phrase);
});

test('of words that stand for more than 32 bits only the low ones are kept', () => {
  // Indices 1625, 1624 and 1623 stand for 1626^3 - 1.
  const run = [1625, 1624, 1623].map(index => words[index]);
  const phrases = run.map(checksum => [...Array(8).fill(run).flat(), checksum].join(' '));
  const seeds = phrases.flatMap(phrase => {
    try {
      return [mnDecode(phrase)];
    } catch {
      return [];
    }
  });
  const low = (1626 ** 3 - 1 - 2 ** 32).toString(16).padStart(8, '0');
  const littleEndian = low.replace(/(..)(..)(..)(..)/, '$4$3$2$1');
  expect(seeds).toEqual([littleEndian.repeat(8)]);
});

test('a list without short beginnings has whole words and no checksum', () => {
  const phrase = Array(8).fill('576 1583 720').join(' ');
  const seed = '12345678'.repeat(8);
  mnWords.set('numbers', createWordSet([...Array(1626).keys()].map(String), 0));
  try {
    expect(get_languages()).toEqual(['english', 'numbers']);
    expect(mnEncode(seed, 'numbers')).toBe(phrase);
    expect(mnDecode(phrase, 'numbers')).toBe(seed);
    expect(() => mnDecode(`${phrase} 576`, 'numbers')).toThrow('too few words');
  } finally {
    mnWords.delete('numbers');
  }
});

test('a text that is not hex has no phrase', () => {
  expect(() => mnEncode('0123456x')).toThrow('Invalid input: not a hex text');
});
