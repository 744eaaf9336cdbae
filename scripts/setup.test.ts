import { execFile, execFileSync, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { lacksDisplay, startDisplay } from './setup.mjs';

test.runIf(lacksDisplay)('a restarted program has a virtual display of its own', async () => {
  onTestFinished(await startDisplay());
  const restarted = `
    const { startDisplay } = await import('./setup.mjs');
    const stopDisplay = await startDisplay();
    console.log(process.env.DISPLAY);
    stopDisplay();
  `;
  const args = ['--input-type=module', '-e', restarted];
  const output = execFileSync(process.execPath, args, { cwd: import.meta.dirname });
  expect(String(output)).toMatch(/^:\d+\n$/);
  expect(String(output).trim()).not.toBe(process.env.DISPLAY);
});

test('packages that were compiled for another Node.js are built anew, once', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'mivra-setup-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  cpSync(path.join(import.meta.dirname, 'setup.mjs'), path.join(folder, 'scripts/setup.mjs'));
  const compiled = path.join(folder, 'node_modules/compiled');
  mkdirSync(compiled, { recursive: true });
  const writePackage = (where: string, content: object) =>
    writeFileSync(path.join(where, 'package.json'), JSON.stringify(content));
  writePackage(folder, { dependencies: { compiled: '1.0.0' }, allowScripts: { compiled: true } });
  const scripts = { install: `node -e "fs.appendFileSync('builds', 'x')"` };
  writePackage(compiled, { name: 'compiled', version: '1.0.0', scripts });
  writeFileSync(path.join(folder, 'package-lock.json'), '');
  const digest = createHash('sha256').update('').digest('hex');
  writeFileSync(path.join(folder, 'node_modules/.mivra-installed'), `${digest} 1`);

  const script = "(await import('./scripts/setup.mjs')).installPackages()";
  const start = () =>
    promisify(execFile)(process.execPath, ['--input-type=module', '-e', script], { cwd: folder });
  // The second account may start beside the first one.
  await Promise.all([start(), start()]);
  await start();
  expect(readFileSync(path.join(compiled, 'builds'), 'utf8')).toBe('x');
});

test.each([
  ['9.11.2', 1],
  ['20.18.3', 1],
  ['20.19.0', 0],
  ['100.0.0', 0],
])('with Node.js %s a script ends with %i at once', (version, code) => {
  const script = `
    Object.defineProperty(process, 'versions', { value: { node: '${version}' } });
    require('./node-version.cjs');
  `;
  const args = ['--input-type=commonjs', '-e', script];
  const { status, stderr } = spawnSync(process.execPath, args, { cwd: import.meta.dirname });
  expect(status).toBe(code);
  expect(String(stderr).includes('needs Node.js 20.19 or newer')).toBe(code === 1);
});
