/**
 * Page globals that the shared rooms read. The main window's bridge script installs them before any other code runs.
 */
declare global {
  /** Which ways the storage requests take. */
  var mivraFeatureFlags: { useOnionRequests?: boolean; useTestNet: boolean } | undefined;
  /** Decides the length of a wallet address and the list of seed nodes. */
  var networkType: 'mainnet' | 'testnet' | undefined;
  var getSeedNodeList: (() => string[]) | undefined;
  var getGlobalOnlineStatus: (() => boolean) | undefined;
  /** The texts of the user's locale. */
  var i18n: TranslationFunction;
  /** Holds the page-wide event bus. */
  var Quellin: { events: EventBus } | undefined;
}

export interface EventBus {
  on(name: string, listener: (...args: unknown[]) => void): void;
  /** Removes every listener of the name. */
  off(name: string): void;
  trigger(name: string, ...args: unknown[]): void;
}

export interface TranslationFunction {
  /** Substitutions take the places of the placeholders, in order. An unknown key gives the empty text. */
  (key: string, substitutions?: string | readonly string[]): string;
  getLocale(): string;
}
