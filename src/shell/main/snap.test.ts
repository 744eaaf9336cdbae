import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { isSnap } from './snap';

test.each([
  ['snap', '', true],
  // In newer versions.
  ['snapd', '', true],
  ['chromium-browser', 'exec /snap/bin/chromium "$@"', true],
  ['chromium-browser', 'exec /usr/lib/chromium/chromium "$@"', false],
])('a browser whose name leads to "%s" with "%s" is a Snap: %s', (name, content, isOne) => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'mivra-snap-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(path.join(folder, name), content);
  const browser = path.join(folder, 'chromium');
  symlinkSync(name, browser);
  expect(isSnap(browser)).toBe(isOne);
});
