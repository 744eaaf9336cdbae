/** All that can be chosen in the settings: one record for each, and the pages draw lists of them. */
import { log } from '../../core/log';
import { isMacOS } from '../../core/operating-system';
import { type FontSize, type Setting, settings } from '../../data/settings';
import { MivraButtonColor, type MivraIconType } from '../../state/look';
import type { ConfirmModalProps } from '../../state/modals';
import type { StoreState } from '../../state/store';
import { ToastUtils } from '../../state/toasts';
import { toggleAudioAutoplay, toggleMessageRequests } from '../../state/user-config';
import {
  toggleCallMediaPermissionsTo,
  toggleMediaPermissions,
  toggleTheme,
  updateZoomFactor,
} from './program-settings';

/** What a row shows, and how it hears of changes. */
type Shown<Value> = Pick<Setting<Value>, 'get' | 'subscribe'>;

interface Described {
  readonly getTitle: () => string;
  readonly getDescription?: () => string;
  readonly icon: MivraIconType;
  /** Always, unless said otherwise. */
  readonly isOffered?: () => boolean;
}

/** Something that is on or off. */
export interface ToggleRow extends Described {
  readonly state: Shown<boolean>;
  /** What the user has to confirm before it is switched on. */
  readonly getWarning?: () => ConfirmModalProps;
  readonly toggle: () => unknown;
}

/** Something that has one of several values, which are shown as they are named here. */
export interface ChoiceRow extends Described {
  readonly choices: readonly string[];
  readonly chosen: Shown<string>;
  readonly choose: (choice: string) => unknown;
}

const toggle = (setting: Setting<boolean>) => () => setting.set(!setting.get());

/** Something that only the screens know. */
const inStore = (read: (state: StoreState) => boolean): Shown<boolean> => ({
  get: () => Boolean(globalThis.inboxStore && read(globalThis.inboxStore.getState())),
  subscribe: listener => globalThis.inboxStore?.subscribe(listener) ?? (() => {}),
});

const fontSize: ChoiceRow = {
  getTitle: () => i18n('chatFontSize'),
  getDescription: () => 'Customize text size on the chat screen',
  icon: 'coverWithA',
  choices: ['Small', 'Medium', 'large'] satisfies FontSize[],
  chosen: settings.fontSize,
  choose: size => settings.fontSize.set(size as FontSize),
};

const audioAutoplay: ToggleRow = {
  getTitle: () => i18n('audioMessageAutoplayTitle'),
  getDescription: () => i18n('audioMessageAutoplayDescription'),
  icon: 'microphone',
  state: inStore(({ userConfig }) => userConfig.audioAutoplay),
  toggle: () => globalThis.inboxStore?.dispatch(toggleAudioAutoplay()),
};

const linkPreviews: ToggleRow = {
  getTitle: () => i18n('linkPreviewsTitle'),
  getDescription: () => i18n('linkPreviewDescription'),
  icon: 'chainLink',
  state: settings.linkPreviews,
  getWarning: () => ({
    title: i18n('linkPreviewsTitle'),
    message: i18n('linkPreviewsConfirmMessage'),
    okTheme: MivraButtonColor.Primary,
    iconShow: true,
    mivraIcon: 'linkPreview',
    iconSize: 26,
  }),
  async toggle() {
    const isOn = !settings.linkPreviews.get();
    await settings.linkPreviews.set(isOn);
    if (!isOn) {
      // So that a pasted link asks again.
      await settings.wasAskedForLinkPreviews.set(false);
    }
  },
};

const typingIndicators: ToggleRow = {
  getTitle: () => i18n('typingIndicatorsSettingTitle'),
  getDescription: () => i18n('typingIndicatorsSettingDescription'),
  icon: 'chatDots',
  state: settings.typingIndicators,
  toggle: toggle(settings.typingIndicators),
};

const microphone: ToggleRow = {
  getTitle: () => i18n('mediaPermissionsTitle'),
  getDescription: () => i18n('mediaPermissionsDescription'),
  icon: 'microphone',
  state: settings.mediaPermissions,
  toggle: toggleMediaPermissions,
};

const calls: ToggleRow = {
  getTitle: () => i18n('callMediaPermissionsTitle'),
  getDescription: () => i18n('callMediaPermissionsDescription'),
  icon: 'privacyvideoCam',
  state: settings.callMediaPermissions,
  getWarning: () => ({
    title: 'Turn on Voice/Video Call',
    message: i18n('callMediaPermissionsDialogContent'),
    okTheme: MivraButtonColor.Primary,
    iconShow: true,
    mivraIcon: 'videoCall',
  }),
  toggle: () => toggleCallMediaPermissionsTo(!settings.callMediaPermissions.get()),
};

export const requestBanner: ToggleRow = {
  getTitle: () => i18n('hideRequestBanner'),
  getDescription: () => i18n('hideRequestBannerDescription'),
  icon: 'eye_closed',
  state: inStore(({ userConfig }) => userConfig.hideMessageRequests),
  toggle: () => globalThis.inboxStore?.dispatch(toggleMessageRequests()),
};

const readReceipts: ToggleRow = {
  getTitle: () => i18n('readReceiptSettingTitle'),
  getDescription: () => i18n('readReceiptSettingDescription'),
  icon: 'receipt',
  state: settings.readReceipts,
  toggle: toggle(settings.readReceipts),
};

const roomPruning: ToggleRow = {
  getTitle: () => i18n('pruneSettingTitle'),
  getDescription: () => i18n('pruneSettingDescription'),
  icon: 'members',
  state: { ...settings.roomPruning, get: () => Boolean(settings.roomPruning.get()) },
  async toggle() {
    try {
      await settings.roomPruning.set(!settings.roomPruning.get());
      ToastUtils.pushRestartNeeded();
    } catch (error) {
      log.warn('toggleOpengroupPruning change error:', error);
    }
  },
};

const autoUpdate: ToggleRow = {
  getTitle: () => i18n('autoUpdateSettingTitle'),
  getDescription: () => i18n('autoUpdateSettingDescription'),
  icon: 'rotatedArrow',
  state: settings.autoUpdate,
  toggle: toggle(settings.autoUpdate),
};

const darkMode: ToggleRow = {
  getTitle: () => 'Dark Mode',
  icon: 'sun',
  state: inStore(({ theme }) => theme === 'dark'),
  toggle: toggleTheme,
};

const startInTray: ToggleRow = {
  getTitle: () => i18n('startInTrayTitle'),
  getDescription: () => 'After closing the window, Mivra runs in the background',
  icon: 'bgProcess',
  isOffered: () => !isMacOS(),
  state: settings.startInTray,
  async toggle() {
    const isOn = !settings.startInTray.get();
    try {
      await settings.startInTray.set(isOn);
      if (!isOn) {
        ToastUtils.pushRestartNeeded();
      }
    } catch (error) {
      log.warn('start in tray change error:', error);
    }
  },
};

const zoom: ChoiceRow = {
  getTitle: () => i18n('zoomFactorSettingTitle'),
  icon: 'zoom',
  choices: ['50%', '75%', '100%', '125%', '150%'],
  chosen: { ...settings.zoomFactor, get: () => `${settings.zoomFactor.get()}%` },
  async choose(percentage) {
    await settings.zoomFactor.set(percentage.slice(0, -1));
    updateZoomFactor();
  },
};

export const notificationContent: ToggleRow = {
  getTitle: () => i18n('notificationSettingsDialog'),
  icon: 'notifySet',
  state: { ...settings.notifications, get: () => settings.notifications.get() !== 'off' },
  toggle: () =>
    settings.notifications.set(settings.notifications.get() === 'off' ? 'message' : 'off'),
};

export const notificationSound: ToggleRow = {
  getTitle: () => i18n('notificationSound'),
  icon: 'speaker',
  state: settings.audioNotifications,
  toggle: toggle(settings.audioNotifications),
};

export type SettingRow = ToggleRow | ChoiceRow;

export const chatRows: readonly SettingRow[] = [fontSize, audioAutoplay, linkPreviews];
export const privacyRows: readonly SettingRow[] = [
  typingIndicators,
  microphone,
  calls,
  requestBanner,
  readReceipts,
  roomPruning,
  autoUpdate,
];
export const appearanceRows: readonly SettingRow[] = [darkMode, startInTray, zoom];
