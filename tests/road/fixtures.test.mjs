/** Every state that a component shows in its fixtures. */
import { expect, test } from 'vitest';
import { loadFixtures, startFixtures } from '../../scripts/fixtures.mjs';
import { findFaintTexts } from '../fixtures/faint-texts.mjs';

test('all fixtures draw without an error on the console, and can be read, in both themes', async () => {
  const { browser, addressOf, end } = await startFixtures({ headless: true });
  for (const theme of ['dark', 'light']) {
    const page = await browser.newPage();
    expect(await loadFixtures(page, addressOf('', theme))).toEqual([]);
    expect(await page.$('.state > *')).not.toBeNull();
    expect(await page.evaluate(findFaintTexts)).toEqual([]);
  }
  await end();
});
