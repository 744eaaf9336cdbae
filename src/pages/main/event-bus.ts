/** Named events for the whole page. */
import type { EventBus } from '../../core/events';

type Listener = (...args: unknown[]) => void;

export function createEventBus(): EventBus {
  const listeners = new Map<string, Listener[]>();
  return {
    on(name, listener) {
      listeners.set(name, [...(listeners.get(name) ?? []), listener as Listener]);
    },
    off(name) {
      listeners.delete(name);
    },
    trigger(name, ...args) {
      for (const listener of listeners.get(name) ?? []) {
        listener(...args);
      }
    },
  };
}
