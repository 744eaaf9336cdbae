/** Installs the page globals of the main window, and answers what the main process asks of it. */
import { setupi18n } from '../../core/i18n';
import { log } from '../../core/log';
import type { NetworkFile } from '../../core/network-file';
import { initData } from '../../data/channel';
import { clipboard } from '../../shell/page/clipboard';
import { onPush, request, requestSync, send } from '../../shell/page/connection';
import {
  applyTheme,
  install,
  installLogger,
  installVersionGlobals,
  setting,
} from '../shared-bridge';
import { titleOf } from '../title';
import { allowsContextMenu } from './context-menu';
import { settingsFacade } from './settings-facade';
import { setZoomFactor, updateZoomFactor } from './zoom';

const TICK_MS = 1000;

export function installBridge({ seedNodes }: NetworkFile): void {
  applyTheme();
  install({
    platform: setting('platform'),
    getTitle: () => titleOf(setting('name'), setting('environment'), setting('appInstance')),
    mivraFeatureFlags: {
      useOnionRequests: true,
      // Meant so: "mainnet", not "testnet".
      useTestNet: Boolean(setting('appInstance')?.includes('mainnet')),
    },
  });
  installVersionGlobals();
  const messages = requestSync('getTranslations');
  install({
    updateZoomFactor,
    setZoomFactor,
    setPassword: (newPassword = null, oldPassword = null) =>
      request('setPassword', newPassword, oldPassword),
    setStartInTray: value => request('setStartInTray', value),
    getStartInTray: () => request('getStartInTray'),
    getOpengroupPruning: () => request('getOpengroupPruning'),
    setOpengroupPruning: value => request('setOpengroupPruning', value),
    open: () => null,
    eval: () => undefined,
    drawAttention: () => send('drawAttention'),
    showWindow() {
      log.info('show window');
      send('showWindow');
    },
    setAutoHideMenuBar: hide => send('setAutoHideMenuBar', hide),
    setMenuBarVisibility: isVisible => send('setMenuBarVisibility', isVisible),
    restart() {
      log.info('restart');
      send('restart');
    },
    closeAbout: () => send('closeAbout'),
    readyForUpdates: () => send('readyForUpdates'),
  });
  onPush('askTheme', answerTheme);
  install(settingsFacade);
  onPush('getReadyForShutdown', answerShutdown);

  installLogger();
  if (setting('proxyUrl')) {
    log.info('Using provided proxy url');
  }

  install({ nodeSetImmediate });
  initData();
  // On Linux the page's event loop can stall without it.
  setInterval(nodeSetImmediate, TICK_MS, () => {});

  install({
    clipboard,
    networkType: 'mainnet',
    getSeedNodeList: () => [...seedNodes[networkType ?? 'mainnet']],
    i18n: setupi18n(setting('locale') ?? 'en', messages),
  });
  addEventListener('contextmenu', event => {
    if (!allowsContextMenu(event)) {
      event.preventDefault();
    }
  });
}

/** Before the start script has installed `Events` there is no theme to tell. */
function answerTheme(): void {
  const theme = globalThis.Events?.getThemeSetting();
  if (theme) {
    send('answerTheme', theme);
  }
}

async function answerShutdown(): Promise<void> {
  const { Events } = globalThis;
  if (!Events) {
    log.error('preload shutdown handler: shutdown method not found');
    send('readyForShutdown');
    return;
  }
  try {
    await Events.shutdown();
    send('readyForShutdown');
  } catch (error) {
    send('readyForShutdown', (error instanceof Error && error.stack) || String(error));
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
