/** What the window's bridge script installs for all rooms, before any other code runs. */
import type englishTexts from '../../_locales/en/messages.json';

/** Read through `pageGlobals`; pages may lack any of them. */
export interface SharedPageGlobals {
  /** Which ways the storage requests take. */
  mivraFeatureFlags: { useOnionRequests?: boolean; useTestNet: boolean };
  /** Decides the length of a wallet address and the list of seed nodes. */
  networkType: 'mainnet' | 'testnet';
  getSeedNodeList: () => string[];
  getGlobalOnlineStatus: () => boolean;
  /** Milliseconds since the computer started, asleep or not. No change of its clock moves them. */
  getUptime: () => number;
  /** Whether the messenger has connected since the window opened. */
  isOnline: boolean;
}

export const pageGlobals = globalThis as Partial<SharedPageGlobals>;

/** Whether the machine has a connection. Where nobody tells, it counts as having one. */
export const hasNetwork = (): boolean => pageGlobals.getGlobalOnlineStatus?.() !== false;

declare global {
  /** The texts of the user's locale. The only global that all code may use without an import. */
  var i18n: TranslationFunction;
}

/** Every text has its key in the English file. */
export type TranslationKey = keyof typeof englishTexts;

export interface TranslationFunction {
  /** Substitutions take the places of the placeholders, in order. A key that the locale lacks gives the empty text. */
  (key: TranslationKey, substitutions?: string | readonly string[]): string;
  getLocale(): string;
}
