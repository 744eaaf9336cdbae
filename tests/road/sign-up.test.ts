/** From the first start to the inbox: a new account, and what comes after it. */
import type { Page } from 'puppeteer-core';
import { afterEach, expect, test } from 'vitest';
import { createHome, endPrograms, Program, startNetwork } from './support/program';

afterEach(endPrograms);

const press = (page: Page, name: string) =>
  page.locator(`::-p-aria([name="${name}"][role="button"])`).click();

const inbox = (page: Page) => page.waitForFunction(() => globalThis.inboxStore);

test('a new user signs up, and finds the inbox again at the next start', async () => {
  const network = await startNetwork();
  const home = await createHome(network);
  const program = await Program.start(home);
  const page = await program.page('main');
  await press(page, 'Create Account');
  await page.locator('input').fill('Ana María');
  await press(page, 'Continue');
  const shownId = await page
    .locator('::-p-text(c7)')
    .map(it => it.textContent)
    .wait();
  await press(page, 'Next');
  await press(page, 'Copy');
  await press(page, 'Continue');
  await inbox(page);
  const ownId = (shown: Page) =>
    shown.evaluate(() => {
      const { user, conversations } = globalThis.inboxStore?.getState() ?? {};
      const id = user?.ourNumber ?? '';
      return [id, conversations?.conversationLookup[id]?.profileName];
    });
  expect(await ownId(page)).toEqual([shownId, 'AnaMara']);
  await program.quit();

  const next = await Program.start(home);
  const nextPage = await next.page('main');
  await inbox(nextPage);
  expect(await ownId(nextPage)).toEqual([shownId, 'AnaMara']);
});
