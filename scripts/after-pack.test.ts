import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { afterPack } from './after-pack.mjs';

let outputFolder: string;

beforeEach(() => {
  outputFolder = mkdtempSync(path.join(os.tmpdir(), 'mivra-pack-'));
  mkdirSync(path.join(outputFolder, 'resources'));
  copyFileSync(
    path.join(import.meta.dirname, 'launcher-script.sh'),
    path.join(outputFolder, 'resources/launcher-script.sh'),
  );
  const program = '#!/bin/sh\necho "program: $*"\n';
  writeFileSync(path.join(outputFolder, 'mivra-desktop'), program, { mode: 0o755 });
  writeFileSync(path.join(outputFolder, 'chrome-sandbox'), '');
});
afterEach(() => rmSync(outputFolder, { recursive: true }));

const pack = (...names: string[]) =>
  afterPack({
    targets: names.map(name => ({ name })),
    executableName: 'mivra-desktop',
    outputFolder,
  });

test.runIf(process.platform === 'linux')('an AppImage starts through its launcher', async () => {
  await pack('deb', 'appImage');
  expect(readdirSync(outputFolder)).toEqual(['mivra-desktop', 'mivra-desktop-bin', 'resources']);
  const output = execFileSync(path.join(outputFolder, 'mivra-desktop'), ['a b', 'c']);
  expect(String(output)).toBe('program: a b c\n');
});

test('other packages stay as they are', async () => {
  const before = readdirSync(outputFolder);
  await pack('deb');
  expect(readdirSync(outputFolder)).toEqual(before);
});
