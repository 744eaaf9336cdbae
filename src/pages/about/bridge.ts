/** Installs the page globals of the about window. */
import { send } from '../../shell/page/connection';
import { install } from '../globals';
import { installLogger, installTranslations, installVersionGlobals } from '../shared-bridge';

export const closeAbout = () => send('closeAbout');

export function installBridge(): void {
  installLogger();
  installVersionGlobals();
  install({ closeAbout });
  installTranslations();
}
