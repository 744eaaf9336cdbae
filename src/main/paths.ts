/** Where the program lies, and where it keeps what belongs to the user. */
import os from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

/** Sources and bundles alike lie two levels below it. */
const appRootPath = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '../..');

/** The application folder, which holds `_locales`, `config`, `images` and the installed packages. */
export function getAppRootPath(): string {
  return appRootPath;
}

/** The operating system's folder for the data of applications. */
export function getAppDataPath(): string {
  switch (process.platform) {
    case 'win32':
      return process.env.APPDATA || path.join(os.homedir(), 'AppData', 'Roaming');
    case 'darwin':
      return path.join(os.homedir(), 'Library', 'Application Support');
    default:
      return process.env.XDG_CONFIG_HOME || path.join(os.homedir(), '.config');
  }
}
