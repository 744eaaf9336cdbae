import { describe, expect, test } from 'vitest';
import { setupi18n } from './i18n';
import { type LogLevel, setLogOutput } from './log';
import type { TranslationKey } from './page-globals';

describe('translations', () => {
  const i18n = setupi18n('de', { members: '$name$ has $count$ cats' });

  test.each<[string | string[] | undefined, string]>([
    [['Bob', '3'], 'Bob has 3 cats'],
    [['a$b$c', '3'], 'a$b$c has 3 cats'],
    [['$&', '3'], '$& has 3 cats'],
    [['Bob'], 'Bob has $count$ cats'],
    [['Bob', '3', 'more'], 'Bob has 3 cats'],
    ['Bob', 'Bob has $count$ cats'],
    [['אבי', '3'], '\u2068אבי\u2069 has 3 cats'],
    [['\u202Eboh', '3'], '\u2068\u202Eboh\u2069 has 3 cats'],
    ['', '$name$ has $count$ cats'],
    [undefined, '$name$ has $count$ cats'],
  ])('with %j', (substitutions, text) => expect(i18n('members', substitutions)).toBe(text));

  test('an unknown key gives the empty text and an error in the log', () => {
    const lines: [LogLevel, readonly unknown[]][] = [];
    setLogOutput((...line) => lines.push(line));
    expect(i18n('toString' as TranslationKey)).toBe('');
    expect(lines).toEqual([
      ['error', ["i18n: Attempted to get translation for nonexistent key 'toString'"]],
    ]);
  });
});
