/** Settings as the screens see them, wherever they are kept: in the item store or by the main process. */
import { Storage } from '../../data/item-store';
import { requestSync, send } from '../../shell/page/connection';

/** Kept by the main process, and never written to the item store. */
const readFromMainProcess = new Map<string, () => boolean>([
  ['media-permissions', () => requestSync('getMediaPermissions')],
  ['call-media-permissions', () => requestSync('getCallMediaPermissions')],
  ['auto-update', () => requestSync('getAutoUpdateEnabled')],
]);

export const settingsFacade = {
  getSettingValue(id, comparison) {
    const readElsewhere = readFromMainProcess.get(id);
    const value = readElsewhere ? readElsewhere() : Storage.get(id);
    return comparison ? Boolean(value) === comparison : value;
  },
  async setSettingValue(id, value) {
    if (id === 'auto-update') {
      send('setAutoUpdateEnabled', Boolean(value));
    } else {
      await Storage.put(id, value);
    }
  },
  getLocalValue: id => Storage.get(id),
  setLocalValue: (id, value) => Storage.put(id, value),
  getMediaPermissions: () => requestSync('getMediaPermissions'),
  setMediaPermissions: isAllowed => send('setMediaPermissions', Boolean(isAllowed)),
  getCallMediaPermissions: () => requestSync('getCallMediaPermissions'),
  setCallMediaPermissions: isAllowed => send('setCallMediaPermissions', Boolean(isAllowed)),
  askForMediaAccess: () => send('askForMediaAccess'),
  getAutoUpdateEnabled: () => requestSync('getAutoUpdateEnabled'),
  setAutoUpdateEnabled: isEnabled => send('setAutoUpdateEnabled', Boolean(isEnabled)),
} satisfies Partial<typeof globalThis>;
