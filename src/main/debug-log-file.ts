/** Writes the log that the debug-log window shows to the user's desktop. */
import { existsSync, readFileSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { getAppDataPath } from './paths';

export async function saveDebugLog(text: string): Promise<void> {
  const folder = findDesktop();
  await mkdir(folder, { recursive: true });
  const time = new Date().toISOString().replace(/[:.]/g, '-');
  await writeFile(path.join(folder, `mivra_debug_${time}.txt`), text);
}

function findDesktop(): string {
  // On Linux the folder has a name in the user's language.
  const folders = path.join(getAppDataPath(), 'user-dirs.dirs');
  const named =
    process.platform === 'linux' && existsSync(folders)
      ? /^XDG_DESKTOP_DIR="(.+)"$/m.exec(readFileSync(folders, 'utf8'))?.[1]
      : undefined;
  return named?.replace('$HOME', os.homedir()) ?? path.join(os.homedir(), 'Desktop');
}
