/** Scrolls the messages by keyboard, wherever in the window the focus is. */
import type { RefObject } from 'react';
import { useWindowKey } from '../../kit/use-window-key';

/** Where each key leads from here. */
const TARGETS: Readonly<Record<string, (list: HTMLElement) => ScrollToOptions>> = {
  PageUp: list => byPages(list, -1),
  ArrowUp: list => byPages(list, -1),
  PageDown: list => byPages(list, 1),
  ArrowDown: list => byPages(list, 1),
  Home: list => ({ top: -list.scrollHeight }),
  End: () => ({ top: 0 }),
};

/** Two thirds at a time: what was at the edge stays in view. */
const byPages = (list: HTMLElement, count: number): ScrollToOptions => ({
  top: list.scrollTop + (count * list.clientHeight * 2) / 3,
  behavior: matchMedia('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth',
});

export function useScrollKeys(container: RefObject<HTMLElement | null>): void {
  useWindowKey(event => {
    const list = container.current;
    const getTarget = TARGETS[event.key];
    const focused = event.target as Element;
    const isCaretMoved = /^(Home|End)$/.test(event.key) && 'type' in focused;
    // Another list was moved in, the panel beside the messages, or something that lies over them.
    const isUsed =
      event.defaultPrevented ||
      focused.closest('aside') !== null ||
      document.querySelector('[role="menu"], [role="dialog"]') !== null;
    if (!list || !getTarget || isCaretMoved || isUsed) {
      return;
    }
    if (list.contains(focused)) {
      // The browser would scroll as well.
      event.preventDefault();
    }
    list.scrollTo(getTarget(list));
  });
}
