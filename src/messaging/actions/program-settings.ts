/** Settings of the whole program, with what else each switch brings with it. */
import { log } from '../../core/log';
import { isMacOS } from '../../core/operating-system';
import { settings, type Theme } from '../../data/settings';
import { send } from '../../shell/page/connection';
import { setZoomFactor } from '../../shell/page/window-calls';
import { applyTheme } from '../../state/theme';
import { ToastUtils } from '../../state/toasts';
import { CallManager } from '../calls/call-manager';

export const getThemeSetting = () => settings.theme.get();
export const setThemeSetting = (theme: Theme) => settings.theme.set(theme);

/** On the screens, too. */
export function setTheme(theme: Theme): Promise<void> {
  globalThis.inboxStore?.dispatch(applyTheme(theme));
  return setThemeSetting(theme);
}

export const toggleTheme = () => setTheme(getThemeSetting() === 'dark' ? 'light' : 'dark');

export const getHideMenuBar = () => settings.hideMenuBar.get();
export const setHideMenuBar = (isHidden: boolean) => settings.hideMenuBar.set(isHidden);

export const toggleMenuBar = () => setHideMenuBar(!getHideMenuBar());

export const getSpellCheck = () => settings.spellCheck.get();
export const setSpellCheck = (isOn: boolean) => settings.spellCheck.set(isOn);

export async function toggleSpellCheck(): Promise<void> {
  await setSpellCheck(!getSpellCheck());
  ToastUtils.pushRestartNeeded();
}

/** There are no calls without camera and microphone. */
export async function toggleMediaPermissions(): Promise<void> {
  const isAllowed = settings.mediaPermissions.get();
  if (isAllowed && settings.callMediaPermissions.get()) {
    log.info('toggleMediaPermissions : forcing callPermissions to false');
    await settings.callMediaPermissions.set(false);
  }
  if (!isAllowed && isMacOS()) {
    send('askForMediaAccess');
  }
  await settings.mediaPermissions.set(!isAllowed);
}

export async function toggleCallMediaPermissionsTo(isAllowed: boolean): Promise<void> {
  if (settings.callMediaPermissions.get() === isAllowed) {
    return;
  }
  if (isAllowed) {
    if (isMacOS()) {
      send('askForMediaAccess');
    }
    log.info('toggleCallMediaPermissionsTo : forcing audio/video to true');
    await settings.mediaPermissions.set(true);
  }
  await settings.callMediaPermissions.set(isAllowed);
  if (isAllowed) {
    await CallManager.onTurnedOnCallMediaPermissions();
  }
}

const DEFAULT_ZOOM = 100;
const SMALL_SCREEN_WIDTH = 1440;
const SMALL_SCREEN_REDUCTION = 15;
/** Two of them make one fifth more. */
const ZOOM_STEP = Math.sqrt(1.2);

/** Applies the stored zoom to the main window; small screens show everything a little smaller. */
export function updateZoomFactor(): void {
  const zoom = Number(settings.zoomFactor.get()) || DEFAULT_ZOOM;
  const reduction = screen.width <= SMALL_SCREEN_WIDTH ? SMALL_SCREEN_REDUCTION : 0;
  setZoomFactor((zoom - reduction) / 100);
}

/** Up or down from what shows now, until the next start; 0 leads back to the stored zoom. */
export function zoomBy(steps: number): void {
  if (steps === 0) {
    updateZoomFactor();
  } else {
    setZoomFactor(document.documentElement.currentCSSZoom * ZOOM_STEP ** steps);
  }
}
