/** What the bridge scripts of all windows share. */
import { setupi18n } from '../core/i18n';
import { log } from '../core/log';
import { configureRedaction } from '../core/redact';
import { requestSync } from '../shell/page/connection';
import {
  getAppInstance,
  getCommitHash,
  getEnvironment,
  getNodeVersion,
  getVersion,
  setting,
} from '../shell/page/window-info';
import { install } from './globals';
import { startPageLogger } from './page-logger';

export function installVersionGlobals(): void {
  install({ getEnvironment, getAppInstance, getVersion, getCommitHash, getNodeVersion });
}

/** The colours of the user's theme, before the page's own scripts know it. */
export function applyTheme(): void {
  document.documentElement.dataset.theme = setting('theme');
}

export function installTranslations(): void {
  install({ i18n: setupi18n(setting('locale') ?? '', requestSync('getTranslations')) });
}

export function installLogger(): void {
  configureRedaction(setting('appRootPath') ?? '', getAppInstance());
  startPageLogger(getEnvironment());
  install({ log });
}
