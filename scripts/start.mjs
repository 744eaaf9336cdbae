/** `npm start`: installs what is missing, builds what changed, finds a network and runs the program. */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { installBrowser, installPackages, root, startDisplay } from './setup.mjs';

installPackages();
const { build } = await import('./build.mjs');
await build();
await installBrowser();

const hasNetwork =
  process.env.MIVRA_NETWORK || existsSync(path.join(root, 'config', 'network.json'));
if (!hasNetwork) {
  const { joinLocalNetwork } = await import('./local-network.mjs');
  process.env.MIVRA_NETWORK = await joinLocalNetwork();
}
const display = await startDisplay();
if (display) {
  console.log(`This machine has no display: the window opens on a virtual one, ${display.name}`);
  process.env.DISPLAY = display.name;
  process.on('exit', display.stop);
}
await import('../build/main/main.mjs');
