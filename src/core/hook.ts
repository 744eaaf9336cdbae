/**
 * A hook is a place that a lower room leaves open and a higher room fills: the one way to call up the house.
 * A window's start script fills the hooks of the rooms that it uses; tests fill them with what they need.
 */
export interface Hook<T> {
  /** A later call replaces what an earlier one filled in. */
  fill(value: T): void;
  /** Fails while the hook is empty. */
  get(): T;
  /** Gives nothing while the hook is empty. */
  peek(): T | undefined;
}

export function createHook<T>(name: string): Hook<T> {
  let filled: { value: T } | undefined;
  return {
    fill(value) {
      filled = { value };
    },
    get() {
      if (!filled) {
        throw new Error(`Nothing fills the hook "${name}" yet`);
      }
      return filled.value;
    },
    peek: () => filled?.value,
  };
}
