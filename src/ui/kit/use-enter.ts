/**
 * Enter confirms a dialog or page, wherever the focus is, unless another dialog lies over it. On a button it means that
 * button; boxes are ticked with the space bar.
 */
import { useEffect, useRef } from 'react';
import { getNewestDialog, getTopDialog } from './use-dialog';
import { useWindowKey } from './use-window-key';

export function useEnter(confirm: () => void): void {
  const ownDialog = useRef<HTMLElement>(undefined);
  useEffect(() => {
    ownDialog.current = getNewestDialog();
  }, []);
  useWindowKey(event => {
    const { key, target, repeat } = event;
    const isOnButton =
      target instanceof Element && target.closest('button:not([role="checkbox"]), [role="link"]');
    if (key === 'Enter' && !repeat && !isOnButton && getTopDialog() === ownDialog.current) {
      event.preventDefault();
      confirm();
    }
  });
}
