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

test.each([
  ['en-GB', 'en'],
  ['de-AT', 'de'],
  ['pt-PT', 'pt_PT'],
  ['pt', 'pt_BR'],
  ['zh-Hant', 'zh_TW'],
  ['es-419', 'es_419'],
  ['es', 'es'],
  ['es-MX', 'es_419'],
  ['pt-AO', 'pt_PT'],
  ['zh-HK', 'zh_TW'],
  ['zh-SG', 'zh_CN'],
  ['xx-Latn-YY', 'en'],
])('the folder closest to %s is %s', (systemLocale, folder) => {
  const folders = ['de', 'en', 'es', 'es_419', 'pt_BR', 'pt_PT', 'zh_CN', 'zh_TW'];
  expect(findLocale(systemLocale, folders)).toBe(folder);
});
