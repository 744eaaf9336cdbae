import { expect, test, vi } from 'vitest';
import { findLocale, load } from './locale';

test.each([
  ['en', 'en', 0],
  ['en-GB', 'en', 0],
  ['xx', 'en', 2],
])('the texts for %s are those of %s', (appLocale, name, errorLines) => {
  const error = vi.fn();
  const locale = load({ appLocale, logger: { error } });
  expect(locale.name).toBe(name);
  expect(locale.messages.copyErrorAndQuit).toBe('Copy error and quit');
  expect(error).toHaveBeenCalledTimes(errorLines);
});

test.each(['en-US', 'xx-Latn-YY'])('the folder closest to %s is the English one', systemLocale =>
  expect(findLocale(systemLocale)).toBe('en'),
);
