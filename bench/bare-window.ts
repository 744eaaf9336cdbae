/** The floor of every start: a window of the same browser that shows a line of text. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Page } from 'puppeteer-core';
import { findBrowser } from '../src/shell/main/find-browser';
import { eventually, inspectBrowser } from '../tests/road/support/inspector';
import type { Measured } from './harness';

/** With a profile that stays, as ours does. */
export function prepareBareWindow(): () => Promise<Measured> {
  const open = createBareWindows();
  return async () => {
    const startedAt = Date.now();
    const { browser, end } = await open();
    const shownAt = await eventually(async () => {
      const [page] = await browser.pages();
      return (page as Page).evaluate(() => {
        const [picture] = performance.getEntriesByName('first-contentful-paint');
        return performance.timeOrigin + (picture as PerformanceEntry).startTime;
      });
    });
    await end();
    return { ms: shownAt - startedAt };
  };
}

/** One at a time. */
export function createBareWindows() {
  const folder = mkdtempSync(path.join(tmpdir(), 'mivra-bench-'));
  const document = path.join(folder, 'page.html');
  writeFileSync(document, '<!doctype html><p>A line of text');
  return async () => {
    const child = spawn(
      findBrowser(),
      [
        `--user-data-dir=${path.join(folder, 'browser')}`,
        `--app=file://${document}`,
        '--remote-debugging-port=0',
        '--no-first-run',
        ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
      ],
      { stdio: 'ignore' },
    );
    const ended = once(child, 'exit');
    const browser = await inspectBrowser(folder);
    const end = async () => {
      await browser.close();
      await ended;
    };
    return { processId: Number(child.pid), browser, end };
  };
}
