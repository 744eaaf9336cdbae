/** All that can be switched on and off in the settings: one record for each, and the pages draw lists of them. */
import { type Setting, settings } from '../../data/settings';
import type { MivraIconType } from '../../state/look';

export interface SettingRow {
  readonly getTitle: () => string;
  readonly getDescription?: () => string;
  readonly icon: MivraIconType;
  /** Always, unless said otherwise. */
  readonly isOffered?: () => boolean;
  readonly state: Pick<Setting<boolean>, 'get' | 'subscribe'>;
  readonly toggle: () => unknown;
}

const toggle = (setting: Setting<boolean>) => () => setting.set(!setting.get());

const typingIndicators: SettingRow = {
  getTitle: () => i18n('typingIndicatorsSettingTitle'),
  getDescription: () => i18n('typingIndicatorsSettingDescription'),
  icon: 'chatDots',
  state: settings.typingIndicators,
  toggle: toggle(settings.typingIndicators),
};

const readReceipts: SettingRow = {
  getTitle: () => i18n('readReceiptSettingTitle'),
  getDescription: () => i18n('readReceiptSettingDescription'),
  icon: 'receipt',
  state: settings.readReceipts,
  toggle: toggle(settings.readReceipts),
};

export const privacyRows: readonly SettingRow[] = [typingIndicators, readReceipts];
