/** Settings of the whole program, with what else each switch brings with it. */
import { log } from '../../core/log';
import { isMacOS } from '../../core/operating-system';
import { Storage } from '../../data/item-store';
import {
  askForMediaAccess,
  getCallMediaPermissions,
  getMediaPermissions,
  setCallMediaPermissions,
  setMediaPermissions,
} from '../../data/settings';
import { SettingsKey } from '../../data/settings-key';
import { send } from '../../shell/page/connection';
import { setAutoHideMenuBar, setMenuBarVisibility } from '../../shell/page/window-calls';
import { ToastUtils } from '../../state/toasts';

const { settingsMenuBar, settingsSpellCheck } = SettingsKey;

export const getThemeSetting = () => Storage.get('theme-setting', 'dark');

/** The main process notes it for the first moment of the next start, which may follow upon a crash. */
export function setThemeSetting(theme: string): Promise<void> {
  send('noteTheme', theme);
  return Storage.put('theme-setting', theme);
}

export const getHideMenuBar = () => Storage.get<boolean>(settingsMenuBar);

export async function setHideMenuBar(isHidden: boolean): Promise<void> {
  await Storage.put(settingsMenuBar, isHidden);
  setAutoHideMenuBar(false);
  setMenuBarVisibility(!isHidden);
}

export const toggleMenuBar = () => setHideMenuBar(!(getHideMenuBar() ?? true));

export const getSpellCheck = () => Storage.get(settingsSpellCheck, true);
export const setSpellCheck = (isOn: boolean) => Storage.put(settingsSpellCheck, isOn);

export async function toggleSpellCheck(): Promise<void> {
  await setSpellCheck(!getSpellCheck());
  ToastUtils.pushRestartNeeded();
}

/** There are no calls without camera and microphone. */
export function toggleMediaPermissions(): void {
  const isAllowed = getMediaPermissions();
  if (isAllowed && getCallMediaPermissions()) {
    log.info('toggleMediaPermissions : forcing callPermissions to false');
    setCallMediaPermissions(false);
  }
  if (!isAllowed && isMacOS()) {
    askForMediaAccess();
  }
  setMediaPermissions(!isAllowed);
}

export function toggleCallMediaPermissionsTo(isAllowed: boolean): void {
  if (getCallMediaPermissions() === isAllowed) {
    return;
  }
  if (isAllowed) {
    if (isMacOS()) {
      askForMediaAccess();
    }
    log.info('toggleCallMediaPermissionsTo : forcing audio/video to true');
    setMediaPermissions(true);
  }
  setCallMediaPermissions(isAllowed);
}
