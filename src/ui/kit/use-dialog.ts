/**
 * Gives an element what makes it a dialog: it takes the keyboard's focus when it opens, keeps it, and gives it back.
 * Escape closes it.
 */
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { rememberFocus } from './remember-focus';
import { isEscape, useWindowKey } from './use-window-key';

const REACHABLE =
  'a[href], button, input, select, textarea, audio[controls], video[controls], [contenteditable="true"], [tabindex]';

/** The open dialogs; the last one lies on top and has the focus. */
const openBoxes: HTMLElement[] = [];

export const getTopDialog = () => openBoxes.at(-1);

export function useDialog(onClose?: () => unknown) {
  const ref = useRef<HTMLDivElement>(null);
  useFocus(ref);
  useWindowKey(event => isEscape(event) && getTopDialog() === ref.current && onClose?.());
  return { ref, role: 'dialog', 'aria-modal': true, tabIndex: -1 } as const;
}

function useFocus(box: RefObject<HTMLElement | null>): void {
  // Read before the dialog is on the page: one of its fields may take the focus by itself.
  const [giveBack] = useState(rememberFocus);

  // Before other effects ask which dialog they belong to.
  useLayoutEffect(() => {
    const element = box.current;
    if (element) {
      openBoxes.push(element);
      return () => {
        openBoxes.splice(openBoxes.indexOf(element), 1);
      };
    }
  }, [box]);

  useEffect(() => {
    const element = box.current;
    if (!element) {
      return;
    }
    if (!element.contains(document.activeElement)) {
      // Not a button: Enter still means the dialog's own answer.
      element.focus();
    }

    function keepFocus(event: KeyboardEvent) {
      if (event.key === 'Tab' && getTopDialog() === element) {
        moveFocus(element as HTMLElement, event);
      }
    }
    window.addEventListener('keydown', keepFocus);
    return () => {
      window.removeEventListener('keydown', keepFocus);
      giveBack();
    };
  }, [box, giveBack]);
}

/** From the last element to the first one and back; the browser makes all steps between them. */
function moveFocus(box: HTMLElement, event: KeyboardEvent): void {
  const reachable = [...box.querySelectorAll<HTMLElement>(REACHABLE)].filter(isReachable);
  const first = reachable[0] ?? box;
  const last = reachable.at(-1) ?? box;
  const current = document.activeElement;
  const isInside = box.contains(current);
  const isAtEnd = event.shiftKey ? current === first || current === box : current === last;
  if (!isInside || isAtEnd) {
    event.preventDefault();
    (event.shiftKey ? last : first).focus();
  }
}

const isReachable = (element: HTMLElement) =>
  element.tabIndex >= 0 && !element.matches(':disabled, [inert] *') && isDrawn(element);

const isDrawn = (element: HTMLElement) => element.checkVisibility?.() ?? true;
