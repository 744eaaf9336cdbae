/** From the first start to the inbox: a new account, one from its recovery phrase, and what comes after them. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, expect, test } from 'vitest';
import { getWalletAddress } from '../../src/core/wallet';
import { openAndSetUpSQLCipher } from '../../src/main/database/opening';
import { createAccount } from './support/accounts';
import { createHome, endPrograms, Program } from './support/program';
import { findOwnId, press, signUp } from './support/sign-up';

afterEach(endPrograms);

const readOwnName = (page: Page, id: string) =>
  page.evaluate(
    id => globalThis.inboxStore?.getState().conversations.conversationLookup[id]?.profileName,
    id,
  );

test('an account outlives a kill right after sign-up, and comes back on another machine', async () => {
  const home = await createHome();
  const program = await Program.start(home);
  const page = await program.page('main');
  const { id, recoveryPhrase } = await signUp(page, 'Ana María');
  // As earlier versions kept it, where no password protects it.
  await program.run(page, async ({ Storage }) => {
    localStorage.setItem('userAddress', Storage.get('userAddress', ''));
    await Storage.remove('userAddress');
  });
  await program.killBrowser();
  await program.ended;

  const next = await Program.start(home);
  const nextPage = await next.page('main');
  expect(await findOwnId(nextPage)).toBe(id);
  expect(await readOwnName(nextPage, id)).toBe('AnaMara');
  const addresses = await next.run(nextPage, ({ Storage }) => [
    Storage.get('userAddress'),
    localStorage.getItem('userAddress'),
  ]);
  expect(addresses).toEqual([await getWalletAddress(recoveryPhrase, 'mainnet'), null]);
  await next.quit();

  const elsewhere = await Program.start(await createHome());
  const otherPage = await elsewhere.page('main');
  const paste = async (phrase: string) => {
    await otherPage.evaluate(text => navigator.clipboard.writeText(text), phrase);
    await press(otherPage, 'Paste');
    await otherPage.waitForFunction(
      text => document.querySelector('textarea')?.value === text,
      {},
      phrase,
    );
    await press(otherPage, 'Next');
  };
  await press(otherPage, 'Restore Account');
  await paste(recoveryPhrase.replace(/ \w+$/, ' wrong'));
  await otherPage.locator('::-p-text(Your private key could not be verified)').wait();
  await paste(recoveryPhrase);
  await otherPage.locator('input').fill('Ana');
  await otherPage.keyboard.press('Enter');
  expect(await findOwnId(otherPage)).toBe(id);
  expect(await readOwnName(otherPage, id)).toBe('Ana');
});

test('a table that cannot be read ends in advice, and a full disk hides no conversation', async () => {
  const { home, id, userDataPath } = await createAccount();
  const change = (statements: string) => {
    const { key } = JSON.parse(readFileSync(path.join(userDataPath, 'config.json'), 'utf8'));
    const file = path.join(userDataPath, 'sql', 'db.sqlite');
    const database = openAndSetUpSQLCipher(file, { key });
    database.exec(statements);
    database.close();
  };
  change('ALTER TABLE openGroupRoomsV2 RENAME TO lost');
  const broken = await Program.start(home);
  const advice = await broken.page('main');
  await advice.locator('::-p-text(Mivra cannot go on)').wait();
  await press(advice, 'Show Debug Log');
  await (await broken.page('debug-log')).locator('::-p-text(main window could not start)').wait();
  await broken.quit();

  change(`
    ALTER TABLE lost RENAME TO openGroupRoomsV2;
    CREATE TRIGGER full BEFORE INSERT ON items BEGIN SELECT RAISE(FAIL, 'disk full'); END;
  `);
  const mended = await Program.start(home);
  expect(await findOwnId(await mended.page('main'))).toBe(id);
});
