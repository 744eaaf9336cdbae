/** `npm start`: installs what is missing, builds what changed, finds a network and runs the program. */
import { joinNetwork } from './local-network.mjs';
import { installBrowser, installDisplay, installPackages, startDisplay } from './setup.mjs';

installPackages();
const { build } = await import('./build.mjs');
await build();
await installBrowser();
installDisplay();

process.env.MIVRA_NETWORK = await joinNetwork();
const stopDisplay = await startDisplay();
if (stopDisplay) {
  const { DISPLAY } = process.env;
  console.log(`This machine has no display: the window opens on a virtual one, ${DISPLAY}`);
  process.on('exit', stopDisplay);
}
await import('../build/main/main.mjs');
