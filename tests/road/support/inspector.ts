/**
 * Lets a test look into the windows. The program itself opens no debugging port: the test hands it a browser that
 * does, by the same setting with which a user names one.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import puppeteer, { type Browser, type Page, type Target } from 'puppeteer-core';
import { sleepFor } from '../../../src/core/promises';
import { findBrowser } from '../../../src/shell/main/find-browser';
import { ORIGIN } from '../../../src/shell/origin';
import './patient-clicks';

/** For whatever a test waits for. It is that of a busy machine, and delays nothing but failures. */
const PATIENCE_MS = 120_000;

/** How many times slower the browser runs its pages. A test that depends on an order of events fails soon then. */
const SLOWNESS = Number(process.env.MIVRA_SLOW_PAGES ?? 1);

/** Answers the path of a browser that can be inspected; `folder` is where it is written. */
export function createInspectableBrowser(folder: string, flags = ''): string {
  const file = path.join(folder, 'browser.sh');
  const script = `#!/bin/sh\nexec '${findBrowser()}' --remote-debugging-port=0 ${flags} "$@"\n`;
  writeFileSync(file, script, { mode: 0o755 });
  return file;
}

export function inspectBrowser(userDataPath: string): Promise<Browser> {
  const portFile = path.join(userDataPath, 'browser', 'DevToolsActivePort');
  // The file may be missing yet, or tell of an earlier start.
  return eventually(async () => {
    const [port, address] = readFileSync(portFile, 'utf8').split('\n');
    const browser = await puppeteer.connect({
      browserWSEndpoint: `ws://127.0.0.1:${port}${address}`,
      defaultViewport: null,
      // Work in a page takes as long as the machine takes. Each test has a limit of its own.
      protocolTimeout: 0,
    });
    if (SLOWNESS > 1) {
      browser.targets().forEach(slowDown);
      browser.on('targetcreated', slowDown);
    }
    return browser;
  });
}

async function slowDown(target: Target): Promise<void> {
  if (target.type() === 'page') {
    // Some windows are gone before it takes effect.
    const session = await target.createCDPSession().catch(() => undefined);
    await session?.send('Emulation.setCPUThrottlingRate', { rate: SLOWNESS }).catch(() => {});
  }
}

/** The page of the window that shows `file`, as soon as it is loaded. */
export function findPage(browser: Browser, file: string): Promise<Page> {
  // A window that just closes may still be listed.
  return eventually(async () => {
    const target = browser.targets().find(it => it.url().split('?')[0] === `${ORIGIN}/${file}`);
    const page = await target?.page();
    // The address of a target may be ahead of its document.
    const loaded = await page?.evaluate(
      () => document.readyState === 'complete' && location.pathname,
    );
    if (!page || loaded !== `/${file}`) {
      throw new Error(`No window shows ${file}`);
    }
    page.setDefaultTimeout(PATIENCE_MS);
    return page;
  });
}

/** For a button that closes its own window, which may be gone before the button is up again. */
export async function clickToClose(page: Page, selector: string): Promise<void> {
  const closing = new AbortController();
  page.once('close', () => closing.abort());
  const click = page.locator(selector).click({ signal: closing.signal });
  await click.catch(error => {
    if (!closing.signal.aborted) {
      throw error;
    }
  });
}

/** As the user does it, so the window may refuse. */
export async function clickCloseButton(page: Page): Promise<void> {
  await page.close({ runBeforeUnload: true });
}

export async function killBrowser(browser: Browser): Promise<void> {
  const session = await browser.target().createCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const main = processInfo.find(({ type }) => type === 'browser');
  process.kill(main?.id ?? Number.NaN, 'SIGKILL');
}

/** Tries until it no longer throws. */
export async function eventually<T>(attempt: () => T | Promise<T>, pauseMs = 50): Promise<T> {
  const deadline = Date.now() + PATIENCE_MS;
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      if (Date.now() > deadline) {
        throw error;
      }
      await sleepFor(pauseMs);
    }
  }
}
