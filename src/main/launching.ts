/** The browser, on its way before the rest of the program loads. */
import { fileURLToPath } from 'node:url';
import { deferred } from '../core/promises';
import { launchBrowser } from '../shell/main/launch';
import { userDataPath } from './user-config';
import { getTheme } from './windows';

const spawned = deferred<void>();

export const shellOptions = {
  userDataPath,
  pagesPath: fileURLToPath(new URL('../pages', import.meta.url)),
  isDark: getTheme() === 'dark',
};
export const launching = launchBrowser(shellOptions, spawned.resolve);
// Whoever waits for the browser gets the error, too.
launching.catch(spawned.resolve);

/** From now on the program can load without holding the browser up. */
export const isUnderWay = spawned.promise;
