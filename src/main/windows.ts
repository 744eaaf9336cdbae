/** The program's four windows, and what each is told when it opens. */
import os from 'node:os';
import { productName, version } from '../../package.json';
import type { PageName } from '../shell/catalogue';
import type { AppWindow, Shell, WindowOptions } from '../shell/main/shell';
import { config } from './config';
import { ephemeralConfig } from './ephemeral-config';
import { getAppRootPath } from './paths';
import { userFolders } from './user-config';

const SIZES: Readonly<Record<PageName, readonly [width: number, height: number]>> = {
  main: [1200, 800],
  password: [470, 560],
  about: [500, 560],
  debugLog: [800, 600],
};

/**
 * A closed window keeps its entry until the next of its kind replaces it. Whoever needs an open
 * one must go through `getWindow`, which checks `isOpen`.
 */
const openWindows = new Map<PageName, AppWindow>();
const openingWindows = new Map<PageName, Promise<AppWindow>>();

/** Opens a window of this kind, or raises the one that is open or just opens. */
export async function openWindow(
  shell: Shell,
  page: PageName,
  locale: string,
  options: Pick<WindowOptions, 'onCloseRequest' | 'onClosed'> = {},
): Promise<AppWindow> {
  // For a window that is already there or just opening, `locale` and `options` have no effect:
  // those of the first call stay.
  const current = findWindow(page);
  if (current) {
    const window = await current;
    await window.raise();
    return window;
  }
  const [width, height] = SIZES[page];
  const opened = shell.openWindow(page, { query: queryOf(locale), width, height, ...options });
  // No `await` lies between the search above and this line, so two calls in quick succession
  // cannot open two windows: the second finds this promise.
  openingWindows.set(page, opened);
  try {
    const window = await opened;
    openWindows.set(page, window);
    return window;
  } finally {
    // After a success the window is already in `openWindows`, so `findWindow` has no gap between
    // the two maps. After a failure this lets the next call try again.
    openingWindows.delete(page);
  }
}

export function getWindow(page: PageName): AppWindow | undefined {
  const window = openWindows.get(page);
  return window?.isOpen ? window : undefined;
}

/** Also one that just opens. */
export const findWindow = (page: PageName): AppWindow | Promise<AppWindow> | undefined =>
  getWindow(page) ?? openingWindows.get(page);

/** Also when it has just crashed. */
export const isMainWindowInSight = (): boolean => openWindows.get('main')?.isVisible() ?? false;

/** As the main window last told it. */
export function getTheme(): string {
  return String(ephemeralConfig.get('theme') ?? 'dark');
}

function queryOf(locale: string): WindowOptions['query'] {
  // Gathered anew for each window, so its page starts with the theme of that moment.
  return {
    name: productName,
    locale,
    version,
    commitHash: (config.get('commitHash') as string) || undefined,
    environment: config.environment,
    appInstance: config.appInstance || undefined,
    node_version: process.versions.node,
    platform: process.platform,
    osRelease: os.release(),
    appRootPath: getAppRootPath(),
    userFolders: JSON.stringify(userFolders),
    theme: getTheme(),
  };
}
