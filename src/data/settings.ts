/** Settings as the screens see them, wherever they are kept: in the item store or by the main process. */
import { requestSync, send } from '../shell/page/connection';
import { setZoomFactor } from '../shell/page/window-calls';
import { Storage } from './item-store';
import { SettingsKey } from './settings-key';

export const getMediaPermissions = () => requestSync('getMediaPermissions');
export const setMediaPermissions = (isAllowed: unknown) =>
  send('setMediaPermissions', Boolean(isAllowed));
export const getCallMediaPermissions = () => requestSync('getCallMediaPermissions');
export const setCallMediaPermissions = (isAllowed: unknown) =>
  send('setCallMediaPermissions', Boolean(isAllowed));
export const askForMediaAccess = () => send('askForMediaAccess');
export const getAutoUpdateEnabled = () => requestSync('getAutoUpdateEnabled');
export const setAutoUpdateEnabled = (isEnabled: unknown) =>
  send('setAutoUpdateEnabled', Boolean(isEnabled));

/** Kept by the main process, and never written to the item store. */
const readFromMainProcess = new Map<string, () => boolean>([
  ['media-permissions', getMediaPermissions],
  ['call-media-permissions', getCallMediaPermissions],
  [SettingsKey.settingsAutoUpdate, getAutoUpdateEnabled],
]);

/** With a true comparison the answer is whether the setting is on, else the setting itself. */
export function getSettingValue(id: string, comparison?: unknown): unknown {
  const readElsewhere = readFromMainProcess.get(id);
  const value = readElsewhere ? readElsewhere() : Storage.get(id);
  return comparison ? Boolean(value) === comparison : value;
}

export async function setSettingValue(id: string, value: unknown): Promise<void> {
  if (id === SettingsKey.settingsAutoUpdate) {
    setAutoUpdateEnabled(value);
  } else {
    await Storage.put(id, value);
  }
}

/** The size at which the main window shows everything. */
const DEFAULT_ZOOM = 100;
const SMALL_SCREEN_WIDTH = 1440;
const SMALL_SCREEN_REDUCTION = 15;

/** Applies the stored zoom, which is in percent; small screens show everything a little smaller. */
export function updateZoomFactor(): void {
  const zoom = Number(getSettingValue('zoom-factor-setting')) || DEFAULT_ZOOM;
  const reduction = screen.width <= SMALL_SCREEN_WIDTH ? SMALL_SCREEN_REDUCTION : 0;
  setZoomFactor((zoom - reduction) / 100);
}
