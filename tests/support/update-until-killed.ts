/** Updates an installed copy: its program's folder, the feed and the key of the releases are the arguments. */
import { createUpdateClient } from '../../src/main/updater/client';
import { findInstallation } from '../../src/main/updater/installation';
import { INSTALLED } from './installed-copy';

const [, , program = '', feed = '', publicKey = ''] = process.argv;
const installation = findInstallation(program);
if (!installation) {
  throw new Error(`${program} is no installed copy`);
}
const client = createUpdateClient({ feed, publicKey }, installation, INSTALLED);
process.send?.('begin');
await client.downloadUpdate(await client.checkForUpdates());
installation.changeOver();
process.disconnect?.();
