/** Gives the focus back to where it was before this came, unless it went on to something that stays. */
import { useEffect, useState } from 'react';
import { rememberFocus } from './remember-focus';

export function useFocusReturn(): void {
  const [giveBack] = useState(rememberFocus);
  useEffect(
    () => () => {
      if (document.activeElement === document.body) {
        giveBack();
      }
    },
    [giveBack],
  );
}
