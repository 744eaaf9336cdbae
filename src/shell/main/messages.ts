/** Hands the messages of the windows to whoever answers them, if the window may send them. */
import { allowedMessages } from '../catalogue';
import type { AppWindow, MessageHandlers } from './shell';

type Handler = (window: AppWindow, ...args: never[]) => unknown;

export interface MessageRouter extends MessageHandlers {
  /** Answers what the handler answers. */
  call(window: AppWindow, name: string, args: readonly unknown[]): unknown;
  /** For messages without an answer. What they ask for isn't there on every desktop. */
  deliver(window: AppWindow, name: string, args: readonly unknown[]): unknown;
}

export function createMessageRouter(): MessageRouter {
  const handlers = new Map<string, Handler>();
  const missing = new Set<string>();
  // The interface ties each handler to its name; here they are all alike.
  const register = (name: string, handler: unknown) => {
    handlers.set(name, handler as Handler);
  };

  function call(window: AppWindow, name: string, args: readonly unknown[]): unknown {
    const allowed: ReadonlySet<string> | 'all' = allowedMessages[window.page];
    const handler = handlers.get(name);
    if (!handler || (allowed !== 'all' && !allowed.has(name))) {
      throw new Error(`The ${window.page} window cannot call "${name}"`);
    }
    return handler(window, ...(args as never[]));
  }

  return {
    onSend: register,
    onRequest: register,
    onSyncRequest: register,
    call,
    deliver(window, name, args) {
      if (handlers.has(name)) {
        return call(window, name, args);
      }
      if (!missing.has(name)) {
        missing.add(name);
        console.warn(`Nothing here answers the message "${name}"`);
      }
    },
  };
}
