/** Enter confirms a dialog, wherever the focus is. On a button it means that button; boxes are ticked with the space bar. */
import { useWindowKey } from './use-window-key';

export function useEnter(confirm: () => void): void {
  useWindowKey(event => {
    const { key, target, repeat } = event;
    const isOnButton =
      target instanceof Element && target.closest('button:not([role="checkbox"]), a[href]');
    if (key === 'Enter' && !repeat && !isOnButton) {
      event.preventDefault();
      confirm();
    }
  });
}
