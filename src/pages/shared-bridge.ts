/** What the bridge scripts of all windows share. */
import { setupi18n } from '../core/i18n';
import { configureRedaction } from '../core/redact';
import { requestSync } from '../shell/page/connection';
import type {} from './globals';
import { startPageLogger } from './page-logger';

const query = new URLSearchParams(location.search);

/** What the main process told this window in its address. */
export function setting(name: string): string | undefined {
  return query.get(name) ?? undefined;
}

export function install(globals: Partial<typeof globalThis>): void {
  Object.assign(globalThis, globals);
}

export function installVersionGlobals(): void {
  install({
    getEnvironment: () => setting('environment'),
    getAppInstance: () => setting('appInstance'),
    getVersion: () => setting('version'),
    getCommitHash: () => setting('commitHash'),
    getNodeVersion: () => setting('node_version'),
  });
}

/** The colours of the user's theme, before the page's own scripts know it. */
export function applyTheme(): void {
  document.documentElement.dataset.theme = setting('theme');
}

export function installTranslations(): void {
  install({ i18n: setupi18n(setting('locale') ?? '', requestSync('getTranslations')) });
}

export function installLogger(): void {
  configureRedaction(setting('appRootPath') ?? '', setting('appInstance'));
  startPageLogger(setting('environment'));
}
