/** Where there is no screen, the windows of each file with tests have one to themselves, with a window manager, as people do. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { afterAll } from 'vitest';
import { startDisplay } from '../../../scripts/setup.mjs';

const stopDisplay = await startDisplay();
if (stopDisplay) {
  await startWindowManager();
}
afterAll(() => stopDisplay?.());

/** It ends with the display. */
async function startWindowManager() {
  const settings = path.join(import.meta.dirname, 'openbox.xml');
  const manager = spawn(
    'openbox',
    ['--sm-disable', '--config-file', settings, '--startup', 'echo ready'],
    {
      stdio: ['ignore', 'pipe', 'ignore'],
      // It keeps a log, which goes with the display.
      env: { ...process.env, XDG_CACHE_HOME: path.dirname(process.env.XAUTHORITY) },
    },
  );
  const ended = once(manager, 'exit').then(([code]) => {
    throw new Error(`The window manager ended with code ${code}`);
  });
  await Promise.race([once(manager.stdout, 'data'), ended]);
}
