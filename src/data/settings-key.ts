/** The names under which the settings are stored. */
export const SettingsKey = {
  settingsReadReceipt: 'read-receipt-setting',
  settingsTypingIndicator: 'typing-indicators-setting',
  /** Kept by the main process. */
  settingsAutoUpdate: 'auto-update',
  settingsMenuBar: 'hide-menu-bar',
  settingsSpellCheck: 'spell-check',
  settingsLinkPreview: 'link-preview-setting',
  settingsStartInTray: 'start-in-tray-setting',
  settingsOpengroupPruning: 'prune-setting',
  settingsAudioNotification: 'audio-notification-setting',
} as const;
