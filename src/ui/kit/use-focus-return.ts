/** Gives the focus back to where it was before this came, unless it went on to something that stays. */
import { useEffect, useState } from 'react';

export function useFocusReturn(): void {
  const [previous] = useState(() => document.activeElement);
  useEffect(
    () => () => {
      if (document.activeElement === document.body && previous instanceof HTMLElement) {
        previous.focus();
      }
    },
    [previous],
  );
}
