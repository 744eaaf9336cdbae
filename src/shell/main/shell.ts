/** What the main process sees of the desktop: windows, their messages, and the system's own services. */
import type { PageName, Pushes, Requests, Sends, SyncRequests } from '../catalogue';
import type { MenuTemplate } from '../menu';
import type { MediaPermissions } from './permissions';
import type { TrayIcon, TrayOptions } from './tray';

type Awaitable<T> = T | Promise<T>;

/** For `startShell` of `start-shell.ts`. */
export interface ShellOptions {
  /** Holds the browser's profile, and the files that pages may read and write. */
  readonly userDataPath: string;
  /** All that pages may load: `main.html`, `password.html`, `about.html`, `debug-log.html` and what they refer to. */
  readonly pagesPath: string;
  /** New windows are dark until their page is drawn, and message boxes stay so. */
  readonly isDark: boolean;
  /** The browser process ended though nobody called `quit`. Every window's `onClosed` was called before. */
  readonly onBrowserGone: () => void;
  /**
   * The user started the program again on the same user-data folder. That start fails with `ALREADY_RUNNING`, or waits for
   * the end of this program if the answer is that it ends.
   */
  readonly onSecondStart: () => boolean;
}

/** The `code` of the error with which `startShell` fails when the same user-data folder is in use. */
export const ALREADY_RUNNING = 'ALREADY_RUNNING';

export interface WindowOptions {
  /** Settings that the page reads from its own address. Unset ones are left out. */
  readonly query: Readonly<Record<string, string | undefined>>;
  readonly width: number;
  readonly height: number;
  /** Asked when the user closes the window. Without it the window just closes. */
  readonly onCloseRequest?: (window: AppWindow) => void;
  /** Called once the window is gone, however it went. */
  readonly onClosed?: (hasCrashed: boolean) => void;
}

export interface AppWindow {
  readonly page: PageName;
  readonly isOpen: boolean;
  /** Whether the page's script runs, and so could answer. */
  readonly isConnected: boolean;
  /** Of a window that is gone: whether it was in sight until then. */
  isVisible(): boolean;
  /** Settles when the user clicks or types in the window, or asks for it. */
  whenUsed(): Promise<void>;
  push<Name extends keyof Pushes>(name: Name, ...args: Parameters<Pushes[Name]>): void;
  /** A push that another thread has packed. */
  pushFrame(frame: Uint8Array): void;
  show(): Promise<void>;
  hide(): Promise<void>;
  /** Brings the window to the front and gives it the focus. */
  raise(): Promise<void>;
  /** Marks the window's title until the user turns to it. */
  drawAttention(): Promise<void>;
  close(): Promise<void>;
}

export interface MessageBoxOptions {
  readonly kind: 'info' | 'warning' | 'error';
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultButton?: number;
  /** What Escape and the close button answer; the default button when not given. */
  readonly cancelButton?: number;
}

/** Handlers get the window that asked, then the message's arguments. */
export interface MessageHandlers {
  onSend<Name extends keyof Sends>(
    name: Name,
    handler: (window: AppWindow, ...args: Parameters<Sends[Name]>) => void,
  ): void;
  onRequest<Name extends keyof Requests>(
    name: Name,
    handler: (
      window: AppWindow,
      ...args: Parameters<Requests[Name]>
    ) => Awaitable<ReturnType<Requests[Name]>>,
  ): void;
  onSyncRequest<Name extends keyof SyncRequests>(
    name: Name,
    handler: (
      window: AppWindow,
      ...args: Parameters<SyncRequests[Name]>
    ) => ReturnType<SyncRequests[Name]>,
  ): void;
}

/**
 * The shell itself answers the messages for HTTP, files below the user-data folder and web addresses; all others are
 * the main script's. It also tells each window of every change of its focus.
 */
export interface Shell extends MessageHandlers {
  openWindow(page: PageName, options: WindowOptions): Promise<AppWindow>;
  /** Answers the index of the chosen button. Works before any window exists. */
  showMessageBox(options: MessageBoxOptions): Promise<number>;
  writeClipboard(text: string): Promise<void>;
  showNotification(title: string, body: string): Promise<void>;
  /** The main window draws it. `quit` ends the program. */
  setMenu(template: readonly MenuTemplate[], quit: () => void): void;
  /** Gives nothing on desktops that have no tray for others' icons. */
  createTray(options: TrayOptions): Promise<TrayIcon | undefined>;
  /** Opens a web address (http or https) in the system's browser. */
  openExternal(url: string): void;
  /** Neither is allowed before. */
  setPermissions(allowed: MediaPermissions): Promise<void>;
  /** Closes every window and ends the browser. */
  quit(): Promise<void>;
}
