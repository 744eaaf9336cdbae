/** Installs the page globals of the password window. */
import { log } from '../../core/log';
import { request, send } from '../../shell/page/connection';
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
    theme: setting('theme'),
    clearLocalData() {
      log.info('reset database');
      send('resetDatabase');
    },
    onLogin: passPhrase => request('login', passPhrase),
  });
  installLogger();
}
