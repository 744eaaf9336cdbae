/** Installs the page globals of the main window, and answers what the main process asks of it. */
import { setupi18n } from '../../core/i18n';
import { log } from '../../core/log';
import { toLogFormat } from '../../core/log-text';
import type { NetworkFile } from '../../core/network-file';
import { initData } from '../../data/channel';
import { Storage } from '../../data/item-store';
import { getSettingValue, setSettingValue, settings } from '../../data/settings';
import { clipboard } from '../../shell/page/clipboard';
import { onPush, requestSync, send } from '../../shell/page/connection';
import { tendMarkedText } from '../../shell/page/marked-text';
import { restCaret } from '../../shell/page/resting-caret';
import * as windowCalls from '../../shell/page/window-calls';
import { getAppInstance, getTitle, setting } from '../../shell/page/window-info';
import { install, type PageGlobals } from '../globals';
import { applyLook, installLogger, installVersionGlobals } from '../shared-bridge';

const NETWORK_TYPE = 'mainnet';

export function installBridge({ seedNodes }: NetworkFile): void {
  installLogger();
  applyLook();
  install({
    platform: setting('platform'),
    getTitle,
    mivraFeatureFlags: {
      useOnionRequests: true,
      // Meant so: "mainnet", not "testnet".
      useTestNet: Boolean(getAppInstance()?.includes('mainnet')),
    },
  });
  installVersionGlobals();
  restCaret();
  tendMarkedText();
  const messages = requestSync('getTranslations');
  install({ ...windowCalls, open: () => null, eval: () => undefined });
  install({ closeAbout: () => send('closeAbout') });
  install({
    getSettingValue,
    setSettingValue,
    getMediaPermissions: settings.mediaPermissions.get,
    setMediaPermissions: settings.mediaPermissions.set,
    getCallMediaPermissions: settings.callMediaPermissions.get,
    setCallMediaPermissions: settings.callMediaPermissions.set,
    askForMediaAccess: () => send('askForMediaAccess'),
    getAutoUpdateEnabled: settings.autoUpdate.get,
    setAutoUpdateEnabled: settings.autoUpdate.set,
    getLocalValue: Storage.get,
    setLocalValue: Storage.put,
  });
  onPush('getReadyForShutdown', answerShutdown);

  if (setting('proxyUrl')) {
    log.info('Using provided proxy url');
  }

  install({ nodeSetImmediate });
  initData();

  if (seedNodes[NETWORK_TYPE].every(url => new URL(url).hostname === '127.0.0.1')) {
    // The browser takes a machine without a cable for offline. A network on the machine itself needs none.
    Object.defineProperty(navigator, 'onLine', { value: true });
  }
  install({
    clipboard,
    networkType: NETWORK_TYPE,
    getUptime: () => requestSync('getUptime'),
    getSeedNodeList: () => [...seedNodes[NETWORK_TYPE]],
    i18n: setupi18n(setting('locale') ?? 'en', messages),
  });
}

async function answerShutdown(): Promise<void> {
  // Absent until the start script has the item store.
  const events = (globalThis as Partial<Pick<PageGlobals, 'Events'>>).Events;
  if (!events) {
    log.error('preload shutdown handler: shutdown method not found');
    send('readyForShutdown');
    return;
  }
  try {
    await events.shutdown();
    send('readyForShutdown');
  } catch (error) {
    send('readyForShutdown', toLogFormat(error));
  }
}

/** Runs a callback after the current task and before any timer. */
function nodeSetImmediate(callback: () => void): void {
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    port1.close();
    callback();
  };
  port2.postMessage(undefined);
}
