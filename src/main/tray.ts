/** The program's icon in the desktop's tray, for those who let it start and stay there. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { productName } from '../../package.json';
import { sleepFor } from '../core/promises';
import type { AppWindow, Shell } from '../shell/main/shell';
import type { TrayIcon } from '../shell/main/tray';
import type { LocaleMessages } from './locale';
import { getAppRootPath } from './paths';
import { quit } from './quit';
import { startsInTray } from './settings';
import { userConfig } from './user-config';
import { getWindow } from './windows';

/** So long after its start the program counts with a tray that is still to come. */
const LOGIN_MS = 60_000;

let icon: Promise<TrayIcon | undefined> | undefined;

/** Whether the main window may hide: without an icon nothing would bring it back. */
export async function hidesInTray(shell: Shell, messages: LocaleMessages): Promise<boolean> {
  if (!startsInTray()) {
    return false;
  }
  icon ??= createTrayIcon(shell, messages);
  const isShown = (await icon)?.isShown ?? false;
  if (!isShown) {
    console.warn('This desktop shows no icon of ours in a tray, so the window stays');
  }
  return isShown;
}

/** At login the program may be there first. Gives whether the tray came before the user turned to the window. */
export async function trayComesLater(window: AppWindow): Promise<boolean> {
  const shown = (await icon)?.firstShown;
  return (
    shown !== undefined &&
    Promise.race([
      shown.then(() => true),
      window.whenUsed().then(() => false),
      sleepFor(LOGIN_MS).then(() => false),
    ])
  );
}

export function answerTrayMessages(shell: Shell, messages: LocaleMessages): void {
  shell.onRequest('setStartInTray', async (_window, value) => {
    userConfig.set('startInTray', value);
    await hidesInTray(shell, messages);
  });
}

async function createTrayIcon(
  shell: Shell,
  messages: LocaleMessages,
): Promise<TrayIcon | undefined> {
  const showWindow = () => getWindow('main')?.raise();

  function toggleWindowVisibility(): void {
    const window = getWindow('main');
    if (window?.isVisible()) {
      window.hide();
    } else {
      showWindow();
    }
  }

  try {
    return await shell.createTray({
      title: productName,
      icon: readFileSync(path.join(getAppRootPath(), 'images/mivra/mivra_logo.png')),
      getMenu: () => [
        {
          label: (getWindow('main')?.isVisible() ? messages.appMenuHide : messages.show) ?? '',
          onClick: toggleWindowVisibility,
        },
        { label: messages.appMenuQuit ?? '', onClick: () => quit(shell) },
      ],
      onClick: showWindow,
    });
  } catch (error) {
    console.error('The icon for the tray failed:', error);
    return undefined;
  }
}
