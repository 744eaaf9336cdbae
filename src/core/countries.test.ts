import { expect, test } from 'vitest';
import { findCountry } from './countries';

test.each([
  ['8.8.8.8', 'en', 'United States'],
  ['193.0.6.139', 'de', 'Niederlande'],
  ['193.0.6.139', 'pt_BR', 'Países Baixos'],
  ['127.0.0.1', 'en', undefined],
  ['no address', 'en', undefined],
])('the country of %s in %s is %s', async (ip, locale, country) =>
  expect(await findCountry(ip, locale)).toBe(country),
);
