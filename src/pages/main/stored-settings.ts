/** What each start sets right in the item store. */
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { getCurrentRecoveryPhrase, Storage } from '../../data/item-store';
import { Registration } from '../../data/registration';
import { getSettingValue } from '../../data/settings';
import { SettingsKey } from '../../data/settings-key';
import { storeWalletAddressOf } from '../../messaging/account/wallet-address';
import { getThemeSetting, setThemeSetting } from '../../messaging/actions/program-settings';
import { getVersion } from '../../shell/page/window-info';

/** Older versions had other themes. */
export function mapOldThemeToNew(theme: string): string {
  return theme === 'dark' || theme === 'android-dark' ? 'dark' : 'light';
}

export async function completeAccount(): Promise<void> {
  if (!Registration.isDone()) {
    return;
  }
  if (!Storage.get('primaryDevicePubKey')) {
    await Storage.put('primaryDevicePubKey', getOurPubKeyStrFromCache());
  }
  await storeWalletAddressOf(getCurrentRecoveryPhrase() ?? '');
}

/** Notes the version. Gives whether it is another one than at the last start, or the first. */
export async function isNewVersion(): Promise<boolean> {
  const previous = Storage.get('version');
  const current = getVersion();
  await Storage.put('version', current);
  if (previous === current) {
    return false;
  }
  log.info(`New version detected: ${current}; previous: ${previous}`);
  return true;
}

export const mapStoredTheme = () => setThemeSetting(mapOldThemeToNew(getThemeSetting()));

export async function countLaunch(): Promise<void> {
  const count = Number(getSettingValue('launch-count')) || 0;
  await Storage.put('launch-count', count + 1);
  await storeDefaults();
}

/** Registration empties the item store, so this is needed again after it. What the user has chosen stays. */
export async function storeDefaults(): Promise<void> {
  const defaults = {
    version: getVersion(),
    [SettingsKey.settingsMenuBar]: true,
    [SettingsKey.settingsLinkPreview]: false,
  };
  for (const [key, value] of Object.entries(defaults)) {
    if (Storage.get(key) === undefined) {
      await Storage.put(key, value);
    }
  }
}
