/** `npm test`: sets this machine up, checks the sources, and runs all unit and road tests. */
import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import {
  installBrowser,
  installDisplay,
  installPackages,
  installTurnServer,
  installWindowManager,
  root,
} from './setup.mjs';

installPackages();
const { build } = await import('./build.mjs');
await build();
await installBrowser();
installDisplay();
installWindowManager();
installTurnServer();

const { check } = await import('./check.mjs');
const results = [
  await check(),
  runTests('vitest.config.ts'),
  runTests('tests/road/vitest.config.mjs'),
];

const sum = key => results.reduce((total, result) => total + result[key], 0);
console.log(`${sum('passed')} passed, ${sum('failed')} failed`);
process.exitCode = sum('failed') > 0 ? 1 : 0;

function runTests(config) {
  const report = path.join(root, 'build', 'test-report.json');
  rmSync(report, { force: true });
  const vitest = path.join(root, 'node_modules/vitest/vitest.mjs');
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${report}`];
  const { status } = spawnSync(
    process.execPath,
    [vitest, 'run', '--config', config, ...reporters],
    { cwd: root, stdio: 'inherit' },
  );
  const { numPassedTests: passed = 0, numFailedTests: failed = 0 } = read(report);
  // A file that cannot even be loaded has no tests to fail.
  return { passed, failed: status === 0 ? failed : Math.max(failed, 1) };
}

function read(report) {
  try {
    return JSON.parse(readFileSync(report, 'utf8'));
  } catch {
    return {};
  }
}
