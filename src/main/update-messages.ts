/** What the windows tell of new versions, and of this one. */
import { version } from '../../package.json';
import type { NetworkFile } from '../core/network-file';
import type { Shell } from '../shell/main/shell';
import { setLastestRelease } from './latest-release';
import type { Locale } from './locale';
import { quit } from './quit';
import { createUpdateClient } from './updater/client';
import { createUpdateDialogs } from './updater/dialogs';
import { ownInstallation } from './updater/installation';
import { start } from './updater/updater';
import { userConfig } from './user-config';
import { getWindow } from './windows';

/**
 * The handlers are only registered here: no check for a new version runs before a window sends
 * `readyForUpdates`.
 */
export function answerUpdateMessages(shell: Shell, locale: Locale, network: NetworkFile): void {
  shell.onSend('started', ({ page }) => {
    if (page === 'password') {
      // Takes the launcher's last count back out of the trial file, so ending the program at the
      // password does not tell against a new version. The older versions stay as well, since
      // `confirmStart` is not reached.
      ownInstallation?.countStart(false);
      return;
    }
    ownInstallation
      ?.confirmStart()
      .catch(error => console.error('The older versions could not be removed:', error));
  });
  shell.onSend('latestRelease', (_window, release) => setLastestRelease(release));
  let isStarted = false;
  shell.onSend('readyForUpdates', () => {
    // A second `start` would throw, so later messages are ignored. The flag stays set even if the
    // first check fails, because the updater's timer is running by then and goes on checking.
    if (!isStarted) {
      isStarted = true;
      startUpdater(shell, locale, network).catch(error =>
        console.error('auto-update: error:', error),
      );
    }
  });
}

async function startUpdater(shell: Shell, locale: Locale, network: NetworkFile): Promise<void> {
  const { releases, links } = network;
  // Without a client `start` returns before it sets a timer.
  const client =
    ownInstallation?.isWritable && releases
      ? createUpdateClient(releases, ownInstallation, version)
      : undefined;
  return start({
    userConfig,
    hasMainWindow: () => getWindow('main') !== undefined,
    client,
    dialogs: createUpdateDialogs(
      shell.showMessageBox,
      locale,
      links.website || releases?.feed || '',
    ),
    lastUpdateFailed: ownInstallation?.takeFailure() ?? false,
    quitAndInstall: () => quit(shell, { restart: true }),
  });
}
