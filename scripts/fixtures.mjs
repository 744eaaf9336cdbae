/**
 * `npm run fixtures -- [--shoot] [NAME]` shows the states of components in both themes, or writes pictures of them into
 * `build/fixtures/`. With a part of a file's name it takes only its states. `tests/fixtures/fixtures.ts` tells how to add some.
 */
import { mkdir, readdir } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { context } from 'esbuild';
import puppeteer from 'puppeteer-core';
import { build, PAGE_OPTIONS } from './build.mjs';
import { installBrowser, lacksDisplay, root } from './setup.mjs';

const THEMES = ['dark', 'light'];
const FOLDER = path.join(root, 'build', 'fixtures');

/** Serves the page, built anew each time it is loaded, and starts a browser for it. */
export async function startFixtures({ headless }) {
  // It brings the search for the browser.
  await build();
  await installBrowser();
  const { findBrowser } = await import('../build/main/find-browser.mjs');
  const bundler = await context({
    ...PAGE_OPTIONS,
    entryPoints: { page: 'tests/fixtures/page.ts' },
    outdir: FOLDER,
    plugins: [{ name: 'all-fixtures', setup: provideFixtures }],
  });
  const { port } = await bundler.serve({ host: '127.0.0.1', servedir: root });
  const browser = await puppeteer.launch({
    executablePath: findBrowser(),
    headless,
    defaultViewport: headless ? { width: 1000, height: 700 } : null,
    // Chromium refuses to run its sandbox as root, as in containers.
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  return {
    browser,
    addressOf(name, theme, locale) {
      const query = new URLSearchParams({
        name,
        ...(theme && { theme }),
        ...(locale && { locale }),
      });
      return `http://127.0.0.1:${port}/tests/fixtures/index.html?${query}`;
    },
    async end() {
      await browser.close();
      await bundler.dispose();
    },
  };
}

/** The module that `tests/fixtures/all-fixtures.d.ts` declares. */
function provideFixtures(bundle) {
  bundle.onResolve({ filter: /^all-fixtures$/ }, () => ({ path: 'all', namespace: 'fixtures' }));
  bundle.onLoad({ filter: /^all$/, namespace: 'fixtures' }, async () => {
    const names = await readdir(path.join(root, 'src'), { recursive: true });
    const lines = names
      .filter(name => name.endsWith('.fixture.tsx'))
      .sort()
      .map(name => {
        const file = name.replaceAll('\\', '/');
        return `'${file.replace('.fixture.tsx', '')}': () => import('./src/${file}'),`;
      });
    return { contents: `export default {\n${lines.join('\n')}\n};`, resolveDir: root };
  });
}

/** Answers the errors on the console of the page that shows the fixtures in one theme. */
export async function loadFixtures(page, address) {
  const errors = [];
  page.on(
    'console',
    message =>
      message.type() === 'error' &&
      errors.push(`${message.text()} ${message.location().url ?? ''}`),
  );
  page.on('pageerror', error => errors.push(error.stack));
  await page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]);
  // However long the machine takes: whoever waits has a limit of their own.
  page.setDefaultTimeout(0);
  const response = await page.goto(address);
  if (!response.ok()) {
    throw new Error(`The fixtures do not compile:\n${await response.text()}`);
  }
  await page.waitForSelector('[data-ready]');
  await page.waitForNetworkIdle();
  return errors;
}

async function shoot({ browser, addressOf }, name) {
  await mkdir(FOLDER, { recursive: true });
  const shootIn = async theme => {
    const page = await browser.newPage();
    for (const error of await loadFixtures(page, addressOf(name, theme))) {
      console.error(error);
    }
    if (!(await page.$('.state'))) {
      throw new Error(`There is no state called "${name}"`);
    }
    const file = path.join(FOLDER, `${name.replaceAll(/[^\w-]+/g, '-') || 'all'}-${theme}.png`);
    await page.screenshot({ path: file, fullPage: true });
    console.log(path.relative(process.cwd(), file));
  };
  // A page behind another one does not load its fonts.
  for (const theme of THEMES) {
    await shootIn(theme);
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [name = ''] = process.argv.slice(2).filter(argument => argument !== '--shoot');
  const isShooting = process.argv.includes('--shoot');
  if (!isShooting && lacksDisplay) {
    console.error('This machine has no display: add --shoot');
    process.exit(1);
  }
  const fixtures = await startFixtures({ headless: isShooting });
  if (isShooting) {
    await shoot(fixtures, name);
  } else {
    const [page] = await fixtures.browser.pages();
    await page.goto(fixtures.addressOf(name));
    await new Promise(closed => fixtures.browser.once('disconnected', closed));
  }
  await fixtures.end();
}
