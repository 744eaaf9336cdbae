/** The page-wide event bus, which the main window's start script installs. */
import { pageGlobals } from './page-globals';

/** Carries our display name: another device of ours has sent the account's configuration. */
export const configurationMessageReceived = 'configurationMessageReceived';

export function trigger(name: string, ...args: [unknown?, unknown?]): void {
  pageGlobals.Quellin?.events.trigger(name, ...args);
}
