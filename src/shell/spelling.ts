/** Checks words by the dictionaries of this machine. A window has it; nothing is misspelled where there is none. */
import { createHook } from '../core/hook';

export interface SpellChecker {
  findMisspelled(words: readonly string[]): Promise<string[]>;
  suggest(word: string): Promise<string[]>;
}

export const spellChecker = createHook<SpellChecker>('spell checker');
