/**
 * Gives an element what makes it a dialog: it takes the keyboard's focus when it opens, keeps it, and gives it back.
 * Escape closes it.
 */
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { rememberFocus } from './remember-focus';
import { isEscape, useWindowKey } from './use-window-key';

const REACHABLE =
  'button, input, select, textarea, audio[controls], video[controls], [contenteditable="true"], [tabindex]';

/** The open dialogs, in the order in which they opened. */
const openBoxes: HTMLElement[] = [];

export const getNewestDialog = () => openBoxes.at(-1);

/** The one that has the focus. They cover each other in their order on the page, whichever opened first. */
export const getTopDialog = () => [...openBoxes].sort(comparePlaces).at(-1);

const comparePlaces = (one: Node, other: Node) =>
  one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1;

/** How each dialog gives the focus back. */
const waysBack = new WeakMap<HTMLElement, () => void>();

/** A dialog that takes the place of another one leads back to where that one was opened. */
function rememberPlace(): () => void {
  const before = getTopDialog();
  const giveBack = rememberFocus();
  return () => (before && !before.isConnected ? waysBack.get(before)?.() : giveBack());
}

export function useDialog(onClose?: () => unknown) {
  const ref = useRef<HTMLDivElement>(null);
  useFocus(ref);
  useWindowKey(event => isEscape(event) && getTopDialog() === ref.current && onClose?.());
  return { ref, role: 'dialog', 'aria-modal': true, tabIndex: -1 } as const;
}

function useFocus(box: RefObject<HTMLElement | null>): void {
  // Read before the dialog is on the page: one of its fields may take the focus by itself.
  const [giveBack] = useState(rememberPlace);

  // Before other effects ask which dialog they belong to.
  useLayoutEffect(() => {
    const element = box.current;
    if (element) {
      openBoxes.push(element);
      waysBack.set(element, giveBack);
      return () => {
        openBoxes.splice(openBoxes.indexOf(element), 1);
      };
    }
  }, [box, giveBack]);

  useEffect(() => {
    const element = box.current;
    if (!element) {
      return;
    }
    focusTopDialog();

    function keepFocus(event: KeyboardEvent) {
      if (event.key === 'Tab' && getTopDialog() === element) {
        moveFocus(element as HTMLElement, event);
      }
    }
    window.addEventListener('keydown', keepFocus);
    return () => {
      window.removeEventListener('keydown', keepFocus);
      if (!getTopDialog()?.contains(document.activeElement)) {
        giveBack();
        focusTopDialog();
      }
    };
  }, [box, giveBack]);
}

/** Not a button in it: Enter still means the dialog's own answer. */
function focusTopDialog(): void {
  const dialog = getTopDialog();
  if (!dialog?.contains(document.activeElement)) {
    dialog?.focus();
  }
}

/** From the last element to the first one and back; the browser makes all steps between them. */
function moveFocus(box: HTMLElement, event: KeyboardEvent): void {
  const reachable = findReachable(box);
  const first = reachable[0] ?? box;
  const last = reachable.at(-1) ?? box;
  const host = document.activeElement;
  const current = host?.shadowRoot?.activeElement ?? host;
  const isInside = box.contains(host);
  const isAtEnd = event.shiftKey ? current === first || current === box : current === last;
  if (!isInside || isAtEnd) {
    event.preventDefault();
    (event.shiftKey ? last : first).focus();
  }
}

/** What the emoji picker holds stands in a shadow tree. */
const findReachable = (root: ParentNode): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>(`${REACHABLE}, em-emoji-picker`)]
    .flatMap(element => (element.shadowRoot ? findReachable(element.shadowRoot) : element))
    .filter(isReachable);

const isReachable = (element: HTMLElement) =>
  element.tabIndex >= 0 && !element.matches(':disabled, [inert] *') && isDrawn(element);

const isDrawn = (element: HTMLElement) => element.checkVisibility?.() ?? true;
