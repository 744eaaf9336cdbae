/** The program as its user starts, uses and ends it. */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { version } from '../../package.json';
import type { PageGlobals } from '../../src/pages/globals';
import { createAccount } from './support/accounts';
import {
  clickCloseButton,
  clickToClose,
  createInspectableBrowser,
  eventually,
} from './support/inspector';
import { endPrograms, Program } from './support/program';

/** The texts of the log lines that begin with `prefix`, in their order. */
async function linesOf(program: Program, prefix: string): Promise<string[]> {
  const lines = (await program.readLog()).trim().split('\n');
  return lines.map(line => JSON.parse(line).msg).filter((text: string) => text.startsWith(prefix));
}

let home: string;

beforeEach(async () => {
  // Without an account, the registration empties the item store as it opens, and the start deletes the logs.
  ({ home } = await createAccount());
});
afterEach(endPrograms);

/** A second start within one test is the same account. */
const start = (env?: NodeJS.ProcessEnv) => Program.start(home, env);

test.each([
  ['production', '', 'Mivra', 'Mivra'],
  ['production', 'bob', 'Mivra - bob', 'mivra-production-bob'],
  ['development', '', 'Mivra - development', 'mivra-development'],
  ['development', 'bob', 'Mivra - development - bob', 'mivra-development-bob'],
])(
  'in %s with the instance "%s" the title is "%s"',
  async (environment, instance, title, folder) => {
    const program = await start({ NODE_ENV: environment, NODE_APP_INSTANCE: instance });
    const page = await program.page('main');
    await page.waitForFunction(expected => document.title === expected, {}, title);
    expect(path.basename(program.userDataPath)).toBe(folder);
    expect(await program.quit()).toBe(0);
  },
);

test('a page has its texts at once, and its log lines are stored without what they must not tell', async () => {
  const program = await start();
  const page = await program.page('main');
  expect(await page.evaluate(() => i18n('unlock'))).toBe('Unlock');
  const id = `c7${'0123456789abcdef'.repeat(4)}`;
  await program.run(
    page,
    ({ log }, id) => log.info('from', id, 'at 10.1.2.3:22021 by https://a.example/b?c'),
    id,
  );
  await eventually(async () =>
    expect(await linesOf(program, 'from')).toEqual([
      'from [REDACTED] at [REDACTED]:22021 by [REDACTED]',
    ]),
  );
});

test('deleted logs begin anew', async () => {
  const program = await start();
  const page = await program.page('main');
  const logged = (text: string) =>
    eventually(async () => expect(await linesOf(program, 'part')).toEqual([text]));
  await program.run(page, ({ log }) => log.info('part 1'));
  await logged('part 1');
  await program.run(page, ({ deleteAllLogs }) => deleteAllLogs());
  await program.run(page, ({ log }) => log.info('part 2'));
  await logged('part 2');
});

test('the program goes on without the terminal that started it', async () => {
  const program = await start();
  const page = await program.page('main');
  program.closeOutput();
  await program.run(page, ({ log }) => ['alone 1', 'alone 2'].map(text => log.info(text)));
  await eventually(async () =>
    expect(await linesOf(program, 'alone')).toEqual(['alone 1', 'alone 2']),
  );
  expect(await program.quit()).toBe(0);
  expect(await linesOf(program, 'Unhandled')).toEqual([]);
});

test('settings that the main process keeps never reach the item store', async () => {
  const program = await start();
  const page = await program.page('main');
  await page.waitForFunction(() => 'Events' in globalThis);
  const read = await program.run(page, async ({ Storage, settings }) => {
    const { getSettingValue, setSettingValue } = settings;
    await Storage.put('auto-update', 'stored');
    const before = getSettingValue('auto-update');
    await setSettingValue('auto-update', false);
    await setSettingValue('media-permissions', true);
    await setSettingValue('zoom-factor-setting', 120);
    return [
      [before, getSettingValue('auto-update'), Storage.get('auto-update')],
      [getSettingValue('media-permissions'), getSettingValue('call-media-permissions')],
      ['zoom-factor-setting', 'never-set'].flatMap(id => [
        getSettingValue(id, true),
        getSettingValue(id, false),
      ]),
    ];
  });
  expect(read).toEqual([
    [true, false, 'stored'],
    [true, false],
    [true, 120, false, null],
  ]);
});

test('the stored zoom is applied, a little smaller on small screens', async () => {
  const program = await start();
  const page = await program.page('main');
  await page.waitForFunction(() => 'Events' in globalThis);
  const zoomOn = (width: number) =>
    program.run(
      page,
      ({ programSettings }, width) => {
        Object.defineProperty(screen, 'width', { value: width, configurable: true });
        programSettings.updateZoomFactor();
        return document.documentElement.style.zoom;
      },
      width,
    );
  expect([await zoomOn(1440), await zoomOn(1441)]).toEqual(['0.85', '1']);
  await program.run(page, ({ settings }) => settings.setSettingValue('zoom-factor-setting', '120'));
  expect([await zoomOn(1440), await zoomOn(1920)]).toEqual(['1.05', '1.2']);
});

test('the context menu opens only on fields, links and selected text', async () => {
  const page = await (await start()).page('main');
  const opens = await page.evaluate(() => {
    const place = document.body.appendChild(document.createElement('div'));
    place.innerHTML =
      '<p>text</p><input><a href="#"><b>link</b></a><div contenteditable="true"><i>edit</i></div>';
    const opensOn = (selector: string) =>
      place
        .querySelector(selector)
        ?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
    const withoutSelection = ['p', 'input', 'b', 'i'].map(opensOn);
    getSelection()?.selectAllChildren(place.querySelector('p') as Element);
    return [...withoutSelection, opensOn('p')];
  });
  expect(opens).toEqual([false, true, true, true, true]);
});

test("the utility worker's base64 is that of the browser, but takes odd texts too", async () => {
  const texts = ['TWl2cmE=', 'TWl2cmE', ' TWl2\ncmE= ', 'TWl2cm-_', 'TWl2cmE=TW', 'TWl2c', '→', ''];
  const program = await start();
  const page = await program.page('main');
  const read = await program.run(
    page,
    ({ callUtilsWorker }, texts) =>
      Promise.all(
        texts.map(async text => {
          const bytes = await callUtilsWorker('fromBase64ToArrayBuffer', text);
          return callUtilsWorker('arrayBufferToStringBase64', bytes);
        }),
      ),
    texts,
  );
  const whole = 'TWl2cmE=';
  expect(read).toEqual([whole, whole, whole, 'TWl2cm+/', whole, 'TWl2', '', '']);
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
  expect(await linesOf(program, 'background page')).toHaveLength(1);
  expect(await linesOf(program, 'shutdown:')).toEqual([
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

test('a main window whose script never ran holds up nothing', async () => {
  const folder = path.join(home, 'no-scripts');
  mkdirSync(folder);
  const browser = createInspectableBrowser(folder, '--blink-settings=scriptEnabled=false');
  const program = await start({ MIVRA_BROWSER: browser });
  await program.page('main');
  expect(await program.quit()).toBe(0);
  expect(await linesOf(program, 'shutdown:')).toEqual([
    'shutdown: the database is closed',
    'shutdown: the windows are closed',
  ]);
});

test('with "start in tray" the close button only hides the window', async () => {
  const program = await start();
  const page = await program.page('main');
  await program.run(page, ({ windowCalls }) => windowCalls.setStartInTray(true));
  const session = await page.createCDPSession();
  await session.send('Page.enable');
  const refused = new Promise(resolve => session.once('Page.javascriptDialogClosed', resolve));
  await clickCloseButton(page);
  await refused;
  // Whatever the main process makes of the click, it has begun before it answers this.
  expect(await program.run(page, ({ windowCalls }) => windowCalls.getStartInTray())).toBe(true);
  expect(await linesOf(program, 'shutdown:')).toEqual([]);
});

test('a crashed page leaves no copy of its memory, and no cache outside the folder of the account', async () => {
  const program = await start();
  const page = await program.page('main');
  const session = await page.createCDPSession();
  session.send('Page.crash').catch(() => {});
  expect(await program.ended).toBe(0);
  const files = readdirSync(home, { recursive: true }).map(String);
  expect(files.filter(file => /\.dmp$|^\.cache.*Cache/.test(file))).toEqual([]);
});

test('when the browser is killed, the database still closes', async () => {
  const program = await start();
  await program.page('main');
  await program.killBrowser();
  expect(await program.ended).toBe(0);
  expect(await linesOf(program, 'shutdown:')).toEqual([
    'shutdown: the main window is gone without having been asked to get ready',
    'shutdown: the database is closed',
    'shutdown: the windows are closed',
  ]);
});

test('the about window tells which program this is, and links to the pages that its maker has', async () => {
  const networkFile = path.join(home, 'network.json');
  const network = JSON.parse(readFileSync(networkFile, 'utf8'));
  network.links.privacy = 'https://mivra.example/privacy';
  writeFileSync(networkFile, JSON.stringify(network));

  const program = await start({ NODE_APP_INSTANCE: 'bob' });
  const page = await program.page('main');
  await program.run(page, ({ connection }) => connection.send('openAbout'));
  const about = await program.page('about');
  const texts = await about.$$eval('div, a:not([hidden])', all => all.map(it => it.textContent));
  expect(texts).toEqual([`v${version}`, '', 'development - bob', 'Privacy Policy']);
  expect(await about.$eval('a:not([hidden])', link => link.href)).toBe(network.links.privacy);
  const closed = new Promise(resolve => about.once('close', resolve));
  await program.run(page, ({ connection }) => connection.send('closeAbout'));
  await closed;
});

test('the debug-log window shows the log and saves it to the desktop', async () => {
  const program = await start();
  const page = await program.page('main');
  await program.run(page, ({ connection }) => {
    connection.send('openDebugLog');
    connection.send('openDebugLog');
  });
  const window = await program.page('debug-log');
  await window.waitForFunction(() => document.querySelector('textarea')?.value.includes('INFO '));
  const text = await window.$eval('textarea', area => area.value);
  expect(await program.browser.pages()).toHaveLength(2);
  expect(text).toMatch(/^Operating System: \S+ \S+ {2}Mozilla.* node\/\S+ env\/development\n/);
  await clickToClose(window, '::-p-text(Save log to desktop)');
  await eventually(() => {
    const desktop = path.join(home, 'Desktop');
    const saved = readdirSync(desktop).map(name => readFileSync(path.join(desktop, name), 'utf8'));
    expect(saved).toEqual([text]);
  });
});

test("a window has the fonts that its page's modules import", async () => {
  const program = await start();
  const page = await program.page('main');
  await program.run(page, ({ connection }) => connection.send('openDebugLog'));
  const window = await program.page('debug-log');
  const load = () => document.fonts.load('16px Poppins').then(faces => faces.length);
  expect(await window.evaluate(load)).toBeGreaterThan(0);
});
