/** What a list needs so that the focus stays in it: when the row that has it goes, the next one takes over. */
import { useEffect, useRef } from 'react';
import { rememberFocus } from './remember-focus';

export function useKeptFocus() {
  const moveOn = useRef<() => void>(undefined);
  useEffect(() => {
    if (document.activeElement === document.body) {
      moveOn.current?.();
    }
  });
  return {
    onFocus: () => {
      moveOn.current = rememberFocus();
    },
    // React tells of this only when the user leaves, not when the element does.
    onBlur: () => {
      moveOn.current = undefined;
    },
  };
}
