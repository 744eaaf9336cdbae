/**
 * Somebody without rights of an administrator. Where the tests run as root, as in containers, so do the programs; but the
 * browser has another look and fewer rights there than with people.
 */
import { spawnSync } from 'node:child_process';
import { copyFileSync, lchownSync, readdirSync, statSync } from 'node:fs';
import path from 'node:path';
import { createInspectableBrowser } from './inspector';

const isRoot = process.getuid?.() === 0;

/** Whom every Linux system knows. */
const NOBODY = { uid: 65534, gid: 65534 };

/** Gives the settings for programs that use the home. */
export function giveToOrdinaryUser(home: string, ...folders: string[]): NodeJS.ProcessEnv {
  if (!isRoot) {
    return {};
  }
  // Containers may keep from ordinary users what the browser makes its sandbox of.
  const hasSandbox = spawnSync('unshare', ['--user', 'true'], NOBODY).status === 0;
  const browser = createInspectableBrowser(home, hasSandbox ? '' : '--no-sandbox');
  const keyFile = path.join(home, 'display-key');
  if (process.env.XAUTHORITY) {
    copyFileSync(process.env.XAUTHORITY, keyFile);
  }
  for (const folder of [home, ...folders]) {
    for (const name of ['', ...readdirSync(folder, { recursive: true }).map(String)]) {
      lchownSync(path.join(folder, name), NOBODY.uid, NOBODY.gid);
    }
  }
  return { MIVRA_BROWSER: browser, XAUTHORITY: keyFile };
}

/** Whoever owns the home runs the program. */
export function ownerOf(home: string): { uid?: number; gid?: number } {
  const { uid, gid } = statSync(home);
  return isRoot ? { uid, gid } : {};
}
