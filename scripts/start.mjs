/** `npm start`: installs what is missing, builds what changed, finds a network and runs the program. */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { joinLocalNetwork, NETWORK_FILE } from './local-network.mjs';
import { installBrowser, installDisplay, installPackages, root, startDisplay } from './setup.mjs';

installPackages();
const { build } = await import('./build.mjs');
await build();
await installBrowser();
installDisplay();

// A program that restarts itself names the local network, too.
if (path.resolve(process.env.MIVRA_NETWORK || findNetworkFile()) === NETWORK_FILE) {
  await joinLocalNetwork();
  process.env.MIVRA_NETWORK = NETWORK_FILE;
}
const stopDisplay = await startDisplay();
if (stopDisplay) {
  const { DISPLAY } = process.env;
  console.log(`This machine has no display: the window opens on a virtual one, ${DISPLAY}`);
  process.on('exit', stopDisplay);
}
await import('../build/main/main.mjs');

/** That of a deployment, else that of the network on this machine. */
function findNetworkFile() {
  const file = path.join(root, 'config', 'network.json');
  return existsSync(file) ? file : NETWORK_FILE;
}
