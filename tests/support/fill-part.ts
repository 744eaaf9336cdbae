import type { Hook } from '../../src/core/hook';

/** Fills only what a test needs, and keeps what was filled before. */
export function fillPart<T extends object>(hook: Hook<T>, part: Partial<T>): void {
  hook.fill({ ...hook.peek(), ...part } as T);
}
