/** A setting as a component reads it: drawn again when it changes, whoever changes it. */
import { useSyncExternalStore } from 'react';
import type { Setting } from '../data/settings';

export const useSetting = <Value>({
  subscribe,
  get,
}: Pick<Setting<Value>, 'subscribe' | 'get'>): Value => useSyncExternalStore(subscribe, get);
