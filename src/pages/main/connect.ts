/** Follows whether the machine has a network, and takes up what the last outage or start left behind. */
import { log } from '../../core/log';
import { Registration } from '../../data/registration';
import { Notifications } from '../../messaging/desktop-notifications';
import { AttachmentDownloads } from '../../messaging/receiving/attachment-downloads';
import { queueAllCached } from '../../messaging/receiving/intake';
import { readyForUpdates } from '../../shell/page/window-calls';
import { install } from '../globals';

/** What was held back arrives in one go, and the user hears of it together. */
const QUIET_MS = 10_000;
const DISCONNECT_DELAY_MS = 1000;

let connectCount = 0;
let disconnectTimer: ReturnType<typeof setTimeout> | undefined;

export async function connect(): Promise<void> {
  log.info('connect');
  if (connectCount === 0) {
    if (!navigator.onLine) {
      log.warn('Starting up offline; will connect when we have network access');
      addEventListener('online', handleOnline, { once: true });
      readyForUpdates();
      Notifications.enable();
      return;
    }
    addEventListener('offline', handleOffline, { once: true });
  }
  if (!Registration.everDone()) {
    return;
  }
  connectCount += 1;
  Notifications.disable();
  setTimeout(Notifications.enable, QUIET_MS);
  install({ isOnline: true });
  try {
    await queueAllCached();
  } catch (error) {
    log.error('Messages that wait in the cache stay there until the next start:', error);
  }
  AttachmentDownloads.start();
}

function handleOffline(): void {
  log.info('offline');
  addEventListener('online', handleOnline, { once: true });
  disconnectTimer = setTimeout(() => {
    log.info('disconnect');
    disconnectTimer = undefined;
    AttachmentDownloads.stop();
  }, DISCONNECT_DELAY_MS);
}

function handleOnline(): void {
  log.info('online');
  addEventListener('offline', handleOffline, { once: true });
  if (disconnectTimer) {
    log.warn('Already online. Had a blip in online/offline status.');
    clearTimeout(disconnectTimer);
    disconnectTimer = undefined;
    return;
  }
  connect();
}
