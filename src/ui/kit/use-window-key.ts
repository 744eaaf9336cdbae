/** Calls the latest `onKey` at every press of a key, wherever the focus is. */
import { useEffect, useRef } from 'react';

export function useWindowKey(
  onKey: (event: KeyboardEvent) => void,
  type: 'keydown' | 'keyup' = 'keydown',
): void {
  const latest = useRef(onKey);
  useEffect(() => {
    latest.current = onKey;
  });

  useEffect(() => {
    const startedAt = performance.now();
    const listen = (event: KeyboardEvent) => {
      // The press that brought the listener up may still be on its way to the window.
      if (event.timeStamp >= startedAt && !event.isComposing) {
        latest.current(event);
      }
    };
    window.addEventListener(type, listen);
    return () => window.removeEventListener(type, listen);
  }, [type]);
}

export const isEscape = ({ key }: KeyboardEvent) => key === 'Escape' || key === 'Esc';
