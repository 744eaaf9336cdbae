/** What the debug-log window asks of the main process, and its page globals. */
import { send } from '../../shell/page/connection';
import { setting } from '../../shell/page/window-info';
import { install } from '../globals';
import {
  applyLook,
  installLogger,
  installTranslations,
  installVersionGlobals,
} from '../shared-bridge';

export const getOSRelease = () => `${setting('platform')} ${setting('osRelease')}`;
export const saveLog = (text: string) => send('saveDebugLog', text);
export const closeDebugLog = () => send('closeDebugLog');

export function installBridge(): void {
  installLogger();
  applyLook();
  installTranslations();
  installVersionGlobals();
  install({ getOSRelease, saveLog, closeDebugLog });
}
