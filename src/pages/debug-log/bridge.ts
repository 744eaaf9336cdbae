/** Installs the page globals of the debug-log window. */
import { send } from '../../shell/page/connection';
import {
  applyTheme,
  install,
  installLogger,
  installTranslations,
  installVersionGlobals,
  setting,
} from '../shared-bridge';

export function installBridge(): void {
  applyTheme();
  installTranslations();
  installVersionGlobals();
  install({
    getOSRelease: () => `${setting('platform')} ${setting('osRelease')}`,
    saveLog: text => send('saveDebugLog', text),
    closeDebugLog: () => send('closeDebugLog'),
  });
  installLogger();
}
