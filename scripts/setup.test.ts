import { execFileSync } from 'node:child_process';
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
