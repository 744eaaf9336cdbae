/** What the password window asks of the main process, and its page globals. */
import { log } from '../../core/log';
import { request, send } from '../../shell/page/connection';
import { setting } from '../../shell/page/window-info';
import { install } from '../globals';
import {
  applyLook,
  installLogger,
  installTranslations,
  installVersionGlobals,
} from '../shared-bridge';

/** A failed login rejects with a text to show. */
export const onLogin = (passPhrase: string) => request('login', passPhrase);

export function clearLocalData(): void {
  log.info('reset database');
  send('resetDatabase');
}

export function installBridge(): void {
  installLogger();
  applyLook();
  installTranslations();
  installVersionGlobals();
  install({ theme: setting('theme'), clearLocalData, onLogin });
}
