/** Loads the texts of the user's language over the English ones. */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { getSystemLocale } from '../core/i18n';
import { getAppRootPath } from './paths';

export type LocaleMessages = Readonly<Record<string, string>>;

export interface Locale {
  /** The name of the folder that the texts came from. */
  readonly name: string;
  readonly messages: LocaleMessages;
}

export function load({
  appLocale,
  logger,
}: {
  readonly appLocale: string;
  readonly logger: { error(text: string): void };
}): Locale {
  if (!appLocale) {
    throw new TypeError('`appLocale` is required');
  }
  if (!logger?.error) {
    throw new TypeError('`logger.error` is required');
  }
  const english = readMessages('en');
  const name = appLocale.startsWith('en-') ? 'en' : appLocale;
  try {
    return { name, messages: { ...english, ...readMessages(name) } };
  } catch (error) {
    logger.error(`Problem loading messages for locale ${name} ${(error as Error).stack}`);
    logger.error('Falling back to en locale');
    return { name: 'en', messages: english };
  }
}

export function loadSystemLocale(logger: { error(text: string): void }): Locale {
  return load({ appLocale: findLocale(getSystemLocale()), logger });
}

/** The folder that comes closest to the system's language. */
export function findLocale(
  systemLocale: string,
  folders: readonly string[] = readdirSync(path.join(getAppRootPath(), '_locales')),
): string {
  // "zh-Hant" alone names no region, but is written in Taiwan.
  const { language, region, script } = new Intl.Locale(systemLocale).maximize();
  const relative = RELATIVES[`${language}-${script}`]?.(region ?? '') ?? language;
  return [`${language}_${region}`, relative, language].find(name => folders.includes(name)) ?? 'en';
}

/** Of languages with several folders: which is closest to a country that has none. */
const RELATIVES: Readonly<Record<string, (region: string) => string>> = {
  'es-Latn': region => (['ES', 'EA', 'IC', 'GQ', 'PH'].includes(region) ? 'es' : 'es_419'),
  'pt-Latn': () => 'pt_PT',
  'nn-Latn': () => 'nb',
  'zh-Hans': () => 'zh_CN',
  'zh-Hant': () => 'zh_TW',
};

function readMessages(folder: string): LocaleMessages {
  const file = path.join(getAppRootPath(), '_locales', folder, 'messages.json');
  return JSON.parse(readFileSync(file, 'utf8'));
}
