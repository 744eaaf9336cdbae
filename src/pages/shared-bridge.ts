/** What the bridge scripts of all windows share. */
import { setupi18n, toLanguageTag } from '../core/i18n';
import { log } from '../core/log';
import { configureRedaction } from '../core/redact';
import { isRightToLeft } from '../core/text-direction';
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

/** The colours of the user's theme, and the way in which the language runs, before the page's own scripts know them. */
export function applyLook(): void {
  const page = document.documentElement;
  page.dataset.theme = setting('theme');
  const locale = setting('locale') ?? 'en';
  page.lang = toLanguageTag(locale);
  page.dir = isRightToLeft(locale) ? 'rtl' : 'ltr';
}

export function installTranslations(): void {
  install({ i18n: setupi18n(setting('locale') ?? '', requestSync('getTranslations')) });
}

export function installLogger(): void {
  configureRedaction(
    setting('appRootPath') ?? '',
    getAppInstance(),
    JSON.parse(setting('userFolders') ?? '[]'),
  );
  startPageLogger(getEnvironment());
  install({ log });
}
