/** What the entries of the application menu do that are our own. */
import type { NetworkFile } from '../core/network-file';
import { createTemplate } from '../shell/main/menu-template';
import type { Shell } from '../shell/main/shell';
import type { Locale } from './locale';
import { quit } from './quit';
import { getWindow, openWindow } from './windows';

/**
 * Builds the menu template from handlers for our own entries and gives it to the shell together
 * with a way to quit; a window or link is opened only when its handler runs.
 */
export function setApplicationMenu(
  shell: Shell,
  { name, messages }: Locale,
  { links }: NetworkFile,
): void {
  // An empty address gives undefined instead of a handler, so openExternal never gets an empty
  // text.
  const open = (address: string) => (address ? () => shell.openExternal(address) : undefined);
  const template = createTemplate(
    {
      platform: process.platform,
      showDebugLog: () => openWindow(shell, 'debugLog', name),
      openReleaseNotes: open(links.releaseNotes),
      openSupportPage: open(links.support),
      showAbout: () => openWindow(shell, 'about', name),
      showWindow: () => getWindow('main')?.raise(),
    },
    messages,
  );
  shell.setMenu(template, () => quit(shell));
}
