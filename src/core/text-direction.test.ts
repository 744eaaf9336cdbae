import { expect, test } from 'vitest';
import { setupi18n } from './i18n';
import { joinNames } from './text-direction';

test.each([
  ['en', 'Bob, \u2068אבי\u2069, Carol'],
  ['ar', '\u200F\u2068Bob\u2069, \u2068אבי\u2069, \u2068Carol\u2069'],
])('in %s names keep their order', (locale, text) => {
  globalThis.i18n = setupi18n(locale, {});
  expect(joinNames(['Bob', 'אבי', 'Carol'])).toBe(text);
});
