/**
 * Results that stay the very same object while a new one would be equal. Screens compare by identity: what is the same
 * is not drawn again.
 */
import { createSelectorCreator, lruMemoize } from '@reduxjs/toolkit';
import { shallowEqual } from 'react-redux';

/** Like `createSelector`, for selectors that make a plain list or record of their own. */
export const createStableSelector = createSelectorCreator({
  memoize: lruMemoize,
  memoizeOptions: { resultEqualityCheck: isEqual },
  argsMemoize: lruMemoize,
});

/** More than anybody has on screen. A cleared memory costs some drawing, nothing else. */
const MAX_REMEMBERED = 10_000;

/** Gives the last result for an id again if the new one is equal. */
export function createMemory<T>(): (id: string, result: T) => T {
  const results = new Map<string, T>();
  return (id, result) => {
    const last = results.get(id);
    if (last !== undefined && isEqual(last, result)) {
      return last;
    }
    if (results.size >= MAX_REMEMBERED) {
      results.clear();
    }
    results.set(id, result);
    return result;
  };
}

/** `shallowEqual` is slow on long lists. */
function isEqual(a: unknown, b: unknown): boolean {
  return Array.isArray(a) && Array.isArray(b)
    ? a.length === b.length && a.every((item, index) => item === b[index])
    : shallowEqual(a, b);
}
