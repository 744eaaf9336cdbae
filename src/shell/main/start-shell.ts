/** The desktop: starts the browser, serves its windows and answers what they ask of the system itself. */
import { timeout } from '../../core/promises';
import { ORIGIN } from '../origin';
import { BrowserAppWindow } from './app-window';
import { answerMenuMessages } from './application-menu';
import { type BrowserSession, evaluate } from './browser-connection';
import { answerHttpMessages } from './http-messages';
import { launchBrowser } from './launch';
import { showMessageBox } from './message-box';
import { createMessageRouter, type MessageRouter } from './messages';
import { answerNotificationMessages, createNotifications } from './notifications';
import { openExternal } from './open-external';
import { setPermissions } from './permissions';
import { answerSavingMessages } from './save-file';
import { connectToSessionBus } from './session-bus';
import type { Shell, ShellOptions } from './shell';
import { answerSpellingMessages } from './spelling/messages';
import { createUserFiles } from './user-files';

const QUIT_TIMEOUT_MS = 5000;

/** The browser may have been launched before, with the same options. */
export async function startShell(
  { onBrowserGone, onSecondStart, ...options }: ShellOptions,
  launching = launchBrowser(options),
): Promise<Shell> {
  const browser = await launching;
  const { connection, server, targets } = browser;
  server.onSecondStart = onSecondStart;

  const router = createMessageRouter();
  answerSystemMessages(router, options.userDataPath);
  let sessionBus: ReturnType<typeof connectToSessionBus> | undefined;
  const getSessionBus = () => {
    sessionBus ??= connectToSessionBus();
    return sessionBus;
  };
  const notifications = createNotifications(getSessionBus);
  answerNotificationMessages(router, notifications);
  answerSpellingMessages(router);
  answerSavingMessages(router, connection);
  const windows = new Set<BrowserAppWindow>();
  let isQuitting = false;
  browser.ended.then(() => {
    if (!isQuitting) {
      // The windows hear of their end first.
      setImmediate(onBrowserGone);
    }
  });

  return {
    onSend: router.onSend,
    onRequest: router.onRequest,
    onSyncRequest: router.onSyncRequest,

    async openWindow(page, options) {
      const target = await targets.open();
      const window = await BrowserAppWindow.open(page, options, target, server, router);
      windows.add(window);
      target.closed.then(() => windows.delete(window));
      return window;
    },

    showMessageBox: async options => showMessageBox(await targets.open(), options),

    async writeClipboard(text) {
      const [window] = windows;
      if (window) {
        await copyText(window.target.session, text);
        return;
      }
      const target = await targets.open();
      await target.show(`${ORIGIN}/clipboard`);
      await copyText(target.session, text);
      await target.close();
    },

    async showNotification(title, body) {
      if ((await notifications.show({ title, body, isSilent: false })) !== null) {
        return;
      }
      const [window] = windows;
      if (!window) {
        throw new Error('A notification needs an open window here');
      }
      const args = `${JSON.stringify(title)}, ${JSON.stringify({ body })}`;
      await evaluate(window.target.session, `void new Notification(${args})`);
    },

    setMenu: (template, quit) => answerMenuMessages(router, template, quit),

    async createTray(options) {
      const bus = await getSessionBus();
      const { createTray } = await import('./tray');
      return bus && createTray(bus, options);
    },

    openExternal,

    setPermissions: allowed => setPermissions(connection, allowed),

    async quit() {
      isQuitting = true;
      const notificationsAreGone = timeout(notifications.closeAll(), QUIT_TIMEOUT_MS);
      const timer = setTimeout(browser.kill, QUIT_TIMEOUT_MS);
      connection.send('Browser.close').catch(() => {});
      await Promise.allSettled([browser.ended, notificationsAreGone]);
      clearTimeout(timer);
    },
  };
}

/** The clipboard interface of pages refuses while the window lacks the focus; this way works always. */
async function copyText(session: BrowserSession, text: string): Promise<void> {
  const isCopied = await evaluate(
    session,
    `addEventListener('copy', event => {
      event.stopImmediatePropagation();
      event.preventDefault();
      event.clipboardData.setData('text/plain', ${JSON.stringify(text)});
    }, { capture: true, once: true });
    document.execCommand('copy');`,
  );
  if (!isCopied) {
    throw new Error('The browser did not put the text on the clipboard');
  }
}

function answerSystemMessages(router: MessageRouter, userDataPath: string): void {
  const files = createUserFiles(userDataPath);
  router.onRequest('readUserFile', (_window, file) => files.read(file));
  router.onRequest('writeUserFile', (_window, file, data) => files.write(file, data));
  router.onRequest('deleteUserFile', (_window, file) => files.remove(file));
  router.onRequest('listUserFiles', (_window, folder) => files.list(folder));
  router.onSend('openExternal', (_window, url) => openExternal(url));

  answerHttpMessages(router);
  router.onSend('visibilityChanged', (window, isVisible) =>
    (window as BrowserAppWindow).setVisible(isVisible),
  );
}
