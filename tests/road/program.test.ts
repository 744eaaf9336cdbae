/** The program as its user starts and ends it. */
import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { version } from '../../package.json';
import type { PageGlobals } from '../../src/pages/globals';
import { createAccount, startUser } from './support/accounts';
import {
  clickCloseButton,
  createInspectableBrowser,
  eventually,
  findPage,
  inspectBrowser,
} from './support/inspector';
import { endPrograms, Program, startNetwork } from './support/program';
import { findOwnId, press } from './support/sign-up';

let home: string;

beforeEach(async () => {
  // Without an account, the registration empties the item store as it opens, and the start deletes the logs.
  ({ home } = await createAccount());
});
afterEach(endPrograms);

/** A second start within one test is the same account. */
const start = (env?: NodeJS.ProcessEnv) => Program.start(home, env);

test('an instance of its own has its own folder, title and about window', async () => {
  const program = await start({ NODE_ENV: 'production', NODE_APP_INSTANCE: 'bob' });
  expect(path.basename(program.userDataPath)).toBe('mivra-production-bob');
  const page = await program.page('main');
  await page.waitForFunction(() => document.title === 'Mivra - bob');

  await program.run(page, ({ connection }) => connection.send('openAbout'));
  const about = await program.page('about');
  const texts = await about.$$eval('div, button:not([hidden])', all =>
    all.map(it => it.textContent),
  );
  expect(texts).toEqual([`v${version}`, '', 'bob', 'Privacy Policy']);
  expect(await about.$eval('button:not([hidden])', link => link.title)).toBe(
    'https://mivra.example/privacy',
  );
  const closed = new Promise(resolve => about.once('close', resolve));
  await program.run(page, ({ connection }) => connection.send('closeAbout'));
  await closed;
  expect(await program.quit()).toBe(0);
});

test('the close button ends the program in order, and the theme comes back with the next start', async () => {
  const program = await start();
  const page = await program.page('main');
  await page.waitForFunction(() => 'Events' in globalThis);
  const isDark = () => matchMedia('(prefers-color-scheme: dark)').matches;
  expect(await page.evaluate(isDark)).toBe(true);
  await page.evaluate(() => (globalThis as unknown as PageGlobals).Events.setThemeSetting('light'));
  await clickCloseButton(page);
  expect(await program.ended).toBe(0);
  // Only a new version deletes the logs, not the first start after a sign-up.
  expect(await program.findLogLines('background page')).toHaveLength(1);
  expect(await program.findLogLines('shutdown:')).toEqual([
    'shutdown: asking the main window to get ready',
    'shutdown: the main window is ready',
    'shutdown: the database is closed',
    'shutdown: the windows are closed',
  ]);

  const next = await start();
  const nextPage = await next.page('main');
  expect(await nextPage.evaluate(() => document.documentElement.dataset.theme)).toBe('light');
  expect(await nextPage.evaluate(isDark)).toBe(false);
  await nextPage.waitForFunction(
    () =>
      (globalThis as Partial<Pick<PageGlobals, 'Events'>>).Events?.getThemeSetting() === 'light',
  );
});

async function deleteAccount(page: Page, way: string): Promise<void> {
  for (const button of ['Settings', 'Clear Data', way, 'I am sure']) {
    await press(page, button);
  }
}

test('whoever closes the window as soon as they have deleted the account leaves nothing behind', async () => {
  const program = await start();
  const page = await program.page('main');
  await deleteAccount(page, 'Device Only');
  await clickCloseButton(page);
  expect(await program.ended).toBe(0);
  expect(existsSync(program.userDataPath)).toBe(false);
});

test('an account goes also when a node keeps its messages and nobody is left to be asked', async () => {
  const network = await startNetwork();
  const alice = await createAccount('Alice', network);
  const swarm = network.swarmOf(alice.id).map(({ pubkey_ed25519 }) => pubkey_ed25519);
  const { program, page } = await startUser(alice);
  for (const [index, member] of swarm.entries()) {
    network.setFaults(member, {
      delay: 1000,
      ...(index === 0 && { storageAnswer: { status: 500 } }),
    });
  }
  await deleteAccount(page, 'Entire Account');
  await clickCloseButton(page);
  expect(await program.ended).toBe(0);
  expect(existsSync(program.userDataPath)).toBe(false);
});

test('a main window whose script never ran holds up nothing', async () => {
  const folder = path.join(home, 'no-scripts');
  mkdirSync(folder);
  const browser = createInspectableBrowser(folder, '--blink-settings=scriptEnabled=false');
  const program = await start({ MIVRA_BROWSER: browser });
  await program.page('main');
  expect(await program.quit()).toBe(0);
  expect(await program.findLogLines('shutdown:')).toEqual([
    'shutdown: the database is closed',
    'shutdown: the windows are closed',
  ]);
});

test('after a crash of its page the program starts anew, and no copy of its memory is left', async () => {
  // One that has not run for long would only end.
  const longRun = '--import=data:text/javascript,process.uptime=()=>100';
  const program = await start({ NODE_OPTIONS: longRun });
  const page = await program.page('main');
  const session = await page.createCDPSession();
  session.send('Page.crash').catch(() => {});
  expect(await program.ended).toBe(0);
  const next = await findPage(await inspectBrowser(program.userDataPath), 'main.html');
  await findOwnId(next);
  const files = readdirSync(home, { recursive: true }).map(String);
  expect(files.filter(file => /\.dmp$|^\.cache.*Cache/.test(file))).toEqual([]);
  await clickCloseButton(next);
  await eventually(async () =>
    expect(await program.findLogLines('shutdown: the windows')).toHaveLength(2),
  );
});

test('when the browser is killed, the database still closes', async () => {
  const program = await start();
  await program.page('main');
  await program.killBrowser();
  expect(await program.ended).toBe(0);
  expect(await program.findLogLines('shutdown:')).toEqual([
    'shutdown: the main window is gone without having been asked to get ready',
    'shutdown: the database is closed',
    'shutdown: the windows are closed',
  ]);
});
