/**
 * The page globals through which every room reaches its window and the main process. Each window's bridge script
 * installs those that its page uses; the main window has all but the last two groups.
 */
import type { Logger } from '../core/log';
import type { clipboard as systemClipboard } from '../shell/page/clipboard';

/** Sends what the windows ask once the item store is there; the main window's start script installs it. */
export interface WindowEvents {
  getThemeSetting(): string;
  shutdown(): Promise<void>;
}

declare global {
  /** The operating system as Node.js names it. */
  var platform: string;
  var getTitle: () => string;
  var getEnvironment: () => string | undefined;
  var getAppInstance: () => string | undefined;
  var getVersion: () => string | undefined;
  var getCommitHash: () => string | undefined;
  var getNodeVersion: () => string | undefined;
  var log: Logger;
  var Events: WindowEvents | undefined;

  /** Applies the stored zoom. */
  var updateZoomFactor: () => void;
  var setZoomFactor: (factor: number) => void;

  /** Sets, changes (with the old one) or removes (without a new one) the password of the database. */
  var setPassword: (newPassword?: string | null, oldPassword?: string | null) => Promise<void>;
  var setStartInTray: (value: boolean) => Promise<void>;
  var getStartInTray: () => Promise<boolean>;
  var getOpengroupPruning: () => Promise<boolean>;
  var setOpengroupPruning: (value: boolean) => Promise<void>;

  var drawAttention: () => void;
  var showWindow: () => void;
  var setAutoHideMenuBar: (hide: boolean) => void;
  var setMenuBarVisibility: (isVisible: boolean) => void;
  var restart: () => void;
  var closeAbout: () => void;
  var readyForUpdates: () => void;

  /** With a true comparison the answer is whether the setting is on, else the setting itself. */
  var getSettingValue: (id: string, comparison?: unknown) => unknown;
  var setSettingValue: (id: string, value: unknown) => Promise<void>;
  /** Read and write the item store alone. */
  var getLocalValue: (id: string) => unknown;
  var setLocalValue: (id: string, value: unknown) => Promise<void>;

  var getMediaPermissions: () => boolean;
  var setMediaPermissions: (isAllowed: unknown) => void;
  var getCallMediaPermissions: () => boolean;
  var setCallMediaPermissions: (isAllowed: unknown) => void;
  var askForMediaAccess: () => void;
  var getAutoUpdateEnabled: () => boolean;
  var setAutoUpdateEnabled: (isEnabled: unknown) => void;

  var nodeSetImmediate: (callback: () => void) => void;
  var clipboard: typeof systemClipboard;

  /** Of the password window. */
  var theme: string | undefined;
  /** A failed login rejects with a text to show. */
  var onLogin: (passPhrase: string) => Promise<void>;
  var clearLocalData: () => void;

  /** Of the debug-log window. */
  var getOSRelease: () => string;
  var saveLog: (text: string) => void;
  var closeDebugLog: () => void;
}
