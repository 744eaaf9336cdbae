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
/** Until the program ends: the user wants to go on with this version. */
let isPutOff = false;

/** Fails when the first check does. Those that follow only log it. */
export async function start(surroundings: UpdaterSurroundings): Promise<void> {
  const { userConfig, client, dialogs, lastUpdateFailed } = surroundings;
  if (initialized) {
    throw new Error('updater/start: Updates have already been initialized!');
  }
  initialized = true;
  if (userConfig.get('autoUpdate') === false) {
    console.log('updater/start: Updates disabled - not starting new version checks');
    return;
  }
  if (!client) {
    console.log('updater/start: This copy cannot be updated');
    return;
  }
  console.log('auto-update: starting checks...');
  let lastFailure = '';
  timer = setInterval(async () => {
    try {
      await check(client, surroundings);
    } catch (error) {
      // A server that is down for hours would fill the log.
      if (String(error) !== lastFailure) {
        lastFailure = String(error);
        console.error('auto-update: error:', error);
      }
    }
  }, CHECK_INTERVAL_MS);
  if (lastUpdateFailed) {
    isPutOff = true;
    await dialogs.showCannotUpdateDialog();
  }
  await check(client, surroundings);
}

export function stop(): void {
  clearInterval(timer);
  timer = undefined;
  initialized = false;
}

/** Says nothing while there is nothing new: it would fill the log. */
async function check(client: UpdateClient, surroundings: UpdaterSurroundings): Promise<void> {
  if (!timer || isUpdating || isPutOff) {
    return;
  }
  isUpdating = true;
  try {
    const latest = getLastestRelease();
    if (latest && isNewer(latest, client.currentVersion)) {
      await offerUpdate(client, surroundings);
    }
  } finally {
    isUpdating = false;
  }
}

async function offerUpdate(client: UpdateClient, surroundings: UpdaterSurroundings): Promise<void> {
  const { dialogs, hasMainWindow, quitAndInstall } = surroundings;
  if (!canShow('showDownloadUpdateDialog', hasMainWindow)) {
    return;
  }
  const release = await client.checkForUpdates();
  if (!isNewer(release.version, client.currentVersion)) {
    return;
  }
  console.log('[updater] showing download dialog...');
  if (!(await dialogs.showDownloadUpdateDialog())) {
    isPutOff = true;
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
  if (!(await dialogs.showUpdateDialog())) {
    // The new version starts the next time.
    isPutOff = true;
    return;
  }
  console.log('[updater] calling quitAndInstall...');
  quitAndInstall();
}

function canShow(dialog: string, hasMainWindow: () => boolean): boolean {
  const can = hasMainWindow();
  if (!can) {
    console.warn(`cannot ${dialog}, mainWindow is unset`);
  }
  return can;
}
