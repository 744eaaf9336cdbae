/** Opens windows in the browser, and closes every one that was opened otherwise. */
import type { Protocol } from 'devtools-protocol';
import { deferred, oneAfterAnother, timeout } from '../../core/promises';
import { type BrowserSession, whenRead } from './browser-connection';
import type { BrowserProcess } from './browser-process';
import type { Entrance } from './page-server';

const OPENING_TIMEOUT_MS = 30_000;

export interface Target {
  readonly session: BrowserSession;
  /** Tells whether the page had crashed. */
  readonly closed: Promise<boolean>;
  /** Leads the window to its one page. Settles when the document is read. */
  show(url: string): Promise<void>;
  /** The browser would end with its last window: that one stays until another is open. */
  close(): Promise<void>;
  toggleDevTools(): Promise<void>;
}

export interface TargetOpener {
  /** A window that waits for its page, and shows nothing yet. */
  open(): Promise<Target>;
}

/**
 * Whoever asks first gets the window that the browser started with.
 *
 * The address of a window that we close is never handed on, say to the system's browser: the menu on a selected text offers
 * to search the web for it, and the address holds that text.
 */
export async function watchTargets(
  { connection, started, ended }: BrowserProcess,
  firstEntrance: Entrance,
  openWindow: () => Entrance,
): Promise<TargetOpener> {
  /** By address, who takes the window that begins there. */
  const awaited = new Map<string, (targetId: string) => void>();
  /** The windows that we have met, each with what to call once it is gone. */
  const known = new Map<string, (hasCrashed: boolean) => void>();
  /** Without those that the browser opened otherwise, which are about to close. */
  const open = new Set<Target>();
  const closeInTurn = oneAfterAnother();
  /** The last window: it was to close, and does so once another one is open. */
  let unneeded: Target | undefined;

  function meet({ targetInfo }: { targetInfo: Protocol.Target.TargetInfo }) {
    const { targetId, type, url } = targetInfo;
    // A new window may tell its address only with the next event.
    if (type !== 'page' || known.has(targetId) || url === '' || url === 'about:blank') {
      return;
    }
    const take = awaited.get(url);
    if (take) {
      awaited.delete(url);
      take(targetId);
      return;
    }
    // Nobody asked for it. The developer tools are the user's own.
    known.set(targetId, () => {});
    if (!url.startsWith('devtools:')) {
      connection.send('Target.closeTarget', { targetId }).catch(() => {});
    }
  }

  function forget({ targetId }: { targetId: string }) {
    known.get(targetId)?.(false);
    known.delete(targetId);
  }

  async function whenOpened(url: string) {
    const opened = deferred<string>();
    const closed = deferred<boolean>();
    awaited.set(url, id => {
      known.set(id, closed.resolve);
      opened.resolve(id);
    });
    ended.then(() => opened.reject(new Error('The browser is gone')));
    // The first window comes with the browser, which may take its time.
    const inTime = started.then(() => timeout(opened.promise, OPENING_TIMEOUT_MS));
    try {
      const targetId = await Promise.race([opened.promise, inTime]);
      return { targetId, closed: closed.promise };
    } catch (cause) {
      throw new Error('The browser opened no window', { cause });
    } finally {
      awaited.delete(url);
    }
  }

  /** Answers the window that begins there, once the browser has opened it. */
  async function expectWindow({ url, leadTo }: Entrance): Promise<Target> {
    const { targetId, closed } = await whenOpened(url);
    const session = await connection.attach(targetId);
    closed.then(session.end);
    const target: Target = {
      session,
      closed,
      async show(page) {
        await session.send('Page.enable');
        leadTo(page);
        await whenRead(session, page);
      },
      close: () =>
        closeInTurn(async () => {
          if (open.size === 1 && open.has(target)) {
            unneeded = target;
            return;
          }
          await connection.send('Target.closeTarget', { targetId });
          await closed;
        }),
      async toggleDevTools() {
        const tools = await connection.send('Target.getDevToolsTarget', { targetId });
        await (tools.targetId
          ? connection.send('Target.closeTarget', { targetId: tools.targetId })
          : connection.send('Target.openDevTools', { targetId }));
      },
    };
    open.add(target);
    closed.then(() => open.delete(target));
    return target;
  }

  const firstWindow = expectWindow(firstEntrance);
  let isFirstFree = true;
  const takeFirst = () => {
    isFirstFree = false;
  };
  // The user may close it before anybody takes it. Whoever takes one that failed to open gets the error.
  firstWindow.then(({ closed }) => closed).then(takeFirst, () => {});

  connection.on('Target.targetCreated', meet);
  connection.on('Target.targetInfoChanged', meet);
  connection.on('Target.targetDestroyed', forget);
  // The window of a crashed page would stay open with a page of the browser's own.
  connection.on('Target.targetCrashed', ({ targetId }) => {
    const gone = known.get(targetId);
    if (gone) {
      console.error('The page of a window crashed');
      gone(true);
      connection.send('Target.closeTarget', { targetId }).catch(() => {});
    }
  });
  ended.then(() => {
    for (const targetId of [...known.keys()]) {
      forget({ targetId });
    }
  });
  await connection.send('Target.setDiscoverTargets', { discover: true });

  return {
    async open() {
      if (isFirstFree) {
        takeFirst();
        return firstWindow;
      }
      const target = await expectWindow(openWindow());
      await unneeded?.close();
      unneeded = undefined;
      return target;
    },
  };
}
