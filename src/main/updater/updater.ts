/**
 * Brings new versions to the user. The release server is asked only once the file server, which the main window asks
 * anyway, has told of a version that is newer than this one.
 */
import isNewer from 'semver/functions/gt.js';
import type { ConfigStore } from '../base-config';
import { getLastestRelease } from '../latest-release';
import type { UpdateClient } from './client';
import type { UpdateDialogs } from './dialogs';

const CHECK_INTERVAL_MS = 6000;

export interface UpdaterSurroundings {
  readonly userConfig: Pick<ConfigStore, 'get'>;
  readonly hasMainWindow: () => boolean;
  /** Only an installed copy whose network tells of releases has one. */
  readonly client: UpdateClient | undefined;
  readonly dialogs: UpdateDialogs;
  /** The last new version did not start, and this one took its place again. */
  readonly lastUpdateFailed: boolean;
  /** Must end the program whatever its windows do when they are closed. */
  readonly quitAndInstall: () => void;
}

let initialized = false;
let timer: NodeJS.Timeout | undefined;
let isUpdating = false;
/** Until the program ends. */
let downloadIgnored = false;

/** Fails when the first check does. Those that follow only log it. */
export async function start(surroundings: UpdaterSurroundings): Promise<void> {
  if (initialized) {
    throw new Error('updater/start: Updates have already been initialized!');
  }
  initialized = true;
  if (surroundings.userConfig.get('autoUpdate') === false) {
    console.log('updater/start: Updates disabled - not starting new version checks');
    return;
  }
  console.log('auto-update: starting checks...');
  timer = setInterval(async () => {
    try {
      await check(surroundings);
    } catch (error) {
      console.error('auto-update: error:', error);
    }
  }, CHECK_INTERVAL_MS);
  if (surroundings.lastUpdateFailed) {
    downloadIgnored = true;
    await surroundings.dialogs.showCannotUpdateDialog();
  }
  await check(surroundings);
}

export function stop(): void {
  clearInterval(timer);
  timer = undefined;
  initialized = false;
}

async function check(surroundings: UpdaterSurroundings): Promise<void> {
  // What is said every few seconds stays out of the log file.
  console.debug('[updater] checkForUpdates');
  if (!timer || isUpdating || downloadIgnored) {
    return;
  }
  const { client } = surroundings;
  console.debug('[updater] canUpdate', client !== undefined);
  if (!client) {
    console.debug('checkForUpdates canAutoUpdate false');
    return;
  }
  isUpdating = true;
  try {
    if (isReleaseAnnounced(client.currentVersion)) {
      await offerUpdate(client, surroundings);
    }
  } finally {
    isUpdating = false;
  }
}

function isReleaseAnnounced(currentVersion: string): boolean {
  const latest = getLastestRelease();
  console.debug('[updater] latestVersionFromFsFromRenderer', latest);
  if (!latest) {
    console.debug(
      '[updater] testVersionFromFsFromRenderer was not updated yet by renderer. Skipping update check',
    );
    return false;
  }
  const isMoreRecent = isNewer(latest, currentVersion);
  console.debug('[updater] checkForUpdates isMoreRecent', isMoreRecent, latest, currentVersion);
  return isMoreRecent;
}

async function offerUpdate(client: UpdateClient, surroundings: UpdaterSurroundings): Promise<void> {
  const { dialogs, hasMainWindow, quitAndInstall } = surroundings;
  if (!canShow('showDownloadUpdateDialog', hasMainWindow)) {
    return;
  }
  const release = await client.checkForUpdates();
  const hasUpdate = isNewer(release.version, client.currentVersion);
  console.log('[updater] hasUpdate:', hasUpdate);
  if (!hasUpdate) {
    return;
  }
  console.log('[updater] showing download dialog...');
  if (!(await dialogs.showDownloadUpdateDialog())) {
    downloadIgnored = true;
    return;
  }
  try {
    await client.downloadUpdate(release);
  } catch (error) {
    if (canShow('showCannotUpdateDialog', hasMainWindow)) {
      await dialogs.showCannotUpdateDialog();
    }
    throw error;
  }
  if (!canShow('showUpdateDialog', hasMainWindow)) {
    return;
  }
  console.log('[updater] showing update dialog...');
  // Whoever chooses "Later" has the new version from the next start on.
  if (await dialogs.showUpdateDialog()) {
    console.log('[updater] calling quitAndInstall...');
    quitAndInstall();
  }
}

function canShow(dialog: string, hasMainWindow: () => boolean): boolean {
  const can = hasMainWindow();
  if (!can) {
    console.warn(`cannot ${dialog}, mainWindow is unset`);
  }
  return can;
}
