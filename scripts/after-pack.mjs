/**
 * The packaging tool calls this once it has laid out the program's folder. In an AppImage the program starts through
 * `launcher-script.sh`, which takes the place and the name of the executable.
 */
import { rename, rm } from 'node:fs/promises';
import path from 'node:path';

export async function afterPack({ targets, executableName, outputFolder }) {
  if (process.platform !== 'linux') {
    return;
  }
  const names = targets.map(target => target.name);
  console.log('targets', names);
  if (!names.includes('appImage')) {
    console.log('afterPack hook not triggered as this is not an appImage build');
    return;
  }
  const executable = path.join(outputFolder, executableName);
  await rename(executable, `${executable}-bin`);
  await rename(path.join(outputFolder, 'resources', 'launcher-script.sh'), executable);
  // An AppImage is mounted without the rights that this program needs.
  await rm(path.join(outputFolder, 'chrome-sandbox'), { force: true });
}
