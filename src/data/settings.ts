/**
 * Every setting once: its name, what holds until the user chooses, and where it is kept. That is the item store, the
 * main process, or both, where the main process needs it while there is no page. Whoever listens hears of each change.
 */
import { request, requestSync, send } from '../shell/page/connection';
import { setOpengroupPruning, setStartInTray } from '../shell/page/window-calls';
import { Storage } from './item-store';

export interface Setting<Value> {
  readonly id: string;
  readonly get: () => Value;
  readonly set: (value: Value) => Promise<void>;
  /** Gives what ends the listening. */
  readonly subscribe: (listener: () => void) => () => void;
}

/** The names under which settings are stored. */
const SettingsKey = {
  settingsReadReceipt: 'read-receipt-setting',
  settingsTypingIndicator: 'typing-indicators-setting',
  settingsAutoUpdate: 'auto-update',
  settingsMenuBar: 'hide-menu-bar',
  settingsSpellCheck: 'spell-check',
  settingsLinkPreview: 'link-preview-setting',
  settingsStartInTray: 'start-in-tray-setting',
  settingsOpengroupPruning: 'prune-setting',
  settingsAudioNotification: 'audio-notification-setting',
} as const;

export type Theme = 'dark' | 'light';
export type FontSize = 'Small' | 'Medium' | 'large';
/** What a notification tells: all, who wrote, only how many wrote, or nothing, since none shows. */
export type NotificationSetting = 'message' | 'name' | 'count' | 'off';

const keptByMainProcess = {
  /** Camera and microphone. */
  mediaPermissions: inMainProcess('media-permissions', {
    read: () => requestSync('getMediaPermissions'),
    write: isAllowed => request('setMediaPermissions', isAllowed),
  }),
  callMediaPermissions: inMainProcess('call-media-permissions', {
    read: () => requestSync('getCallMediaPermissions'),
    write: isAllowed => request('setCallMediaPermissions', isAllowed),
  }),
  autoUpdate: inMainProcess(SettingsKey.settingsAutoUpdate, {
    read: () => requestSync('getAutoUpdateEnabled'),
    write: isEnabled => request('setAutoUpdateEnabled', isEnabled),
  }),
};

export const settings = {
  ...keptByMainProcess,
  readReceipts: inItemStore(SettingsKey.settingsReadReceipt, false),
  typingIndicators: inItemStore(SettingsKey.settingsTypingIndicator, false),
  linkPreviews: inItemStore(SettingsKey.settingsLinkPreview, false),
  /** The user was asked once, when a link was pasted. */
  wasAskedForLinkPreviews: inItemStore('hasLinkPreviewPopupBeenDisplayed', false),
  /** Undefined until the user is asked at a start, in accounts that are older than the question. */
  roomPruning: inBoth<boolean | undefined>(
    SettingsKey.settingsOpengroupPruning,
    undefined,
    isEnabled => setOpengroupPruning(Boolean(isEnabled)),
  ),
  startInTray: inBoth(SettingsKey.settingsStartInTray, false, isOn => setStartInTray(isOn)),
  hideMenuBar: inItemStore(SettingsKey.settingsMenuBar, true),
  spellCheck: inItemStore(SettingsKey.settingsSpellCheck, true),
  /** The main process notes it for the first moment of the next start, which may follow upon a crash. */
  theme: inBoth<Theme>('theme-setting', 'dark', theme => send('noteTheme', theme)),
  fontSize: inItemStore<FontSize>('font-size-setting', 'Small'),
  /** Percent, as text. */
  zoomFactor: inItemStore('zoom-factor-setting', '100'),
  notifications: inItemStore<NotificationSetting>('notification-setting', 'message'),
  audioNotifications: inItemStore(SettingsKey.settingsAudioNotification, false),
};

/** The setting itself, undefined where nothing was ever chosen. With a true comparison: whether it is on. */
export function getSettingValue(id: string, comparison?: unknown): unknown {
  const elsewhere = Object.values(keptByMainProcess).find(setting => setting.id === id);
  const value = elsewhere ? elsewhere.get() : Storage.get(id);
  return comparison ? Boolean(value) === comparison : value;
}

export async function setSettingValue(id: string, value: unknown): Promise<void> {
  const setting = Object.values(settings).find(setting => setting.id === id) as
    | Setting<unknown>
    | undefined;
  await (setting ? setting.set(value) : Storage.put(id, value));
}

function inItemStore<Value>(id: string, initialValue: Value): Setting<Value> {
  return announced({
    id,
    get: () => Storage.get(id, initialValue),
    set: value => Storage.put(id, value),
  });
}

function inMainProcess(
  id: string,
  { read, write }: { read: () => boolean; write: (value: boolean) => Promise<void> },
): Setting<boolean> {
  return announced({ id, get: read, set: write });
}

function inBoth<Value>(
  id: string,
  initialValue: Value,
  tellMainProcess: (value: Value) => unknown,
): Setting<Value> {
  return announced({
    id,
    get: () => Storage.get(id, initialValue),
    set: async value => {
      await Storage.put(id, value);
      await tellMainProcess(value);
    },
  });
}

const listeners = new Set<() => void>();

function announced<Value>({ id, get, set }: Omit<Setting<Value>, 'subscribe'>): Setting<Value> {
  return {
    id,
    get,
    set: async value => {
      try {
        await set(value);
      } finally {
        // Even a change that failed may have reached one of two places.
        for (const listener of listeners) {
          listener();
        }
      }
    },
    subscribe: listener => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
