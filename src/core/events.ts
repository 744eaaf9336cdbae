/** The page-wide events and their bus, which the main window's start script makes. */
import { createHook } from './hook';

export interface PageEvents {
  registration_done(): void;
  openInbox(): void;
  /** Another device of ours has sent the account's configuration. */
  configurationMessageReceived(displayName: string): void;
}

export interface EventBus {
  on<Name extends keyof PageEvents>(name: Name, listener: PageEvents[Name]): void;
  /** Removes every listener of the name. */
  off(name: keyof PageEvents): void;
  trigger<Name extends keyof PageEvents>(name: Name, ...args: Parameters<PageEvents[Name]>): void;
}

export const eventBus = createHook<EventBus>('event bus');
