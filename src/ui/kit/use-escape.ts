/** Escape closes a screen, unless it is meant for a dialog or a menu that lies over it. */
import { isEscape, useWindowKey } from './use-window-key';

export function useEscape(close: (event: KeyboardEvent) => void): void {
  useWindowKey(event => {
    if (isEscape(event) && !document.querySelector('[role="dialog"], .contexify')) {
      close(event);
    }
  });
}
