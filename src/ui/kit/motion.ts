/** How dialogs, menus and toasts come and go. Those who asked for less motion get the fades alone. */
import { keyframes } from 'styled-components';

export const appear = keyframes`
  from { opacity: 0; }
`;
/** For what should not show when all is done in a moment. */
export const comeLate = keyframes`
  from, to { opacity: 0; }
`;
export const grow = keyframes`
  from { opacity: 0; scale: 0.97; }
`;
export const disappear = keyframes`
  to { opacity: 0; }
`;
export const shrink = keyframes`
  to { opacity: 0; scale: 0.97; }
`;

/**
 * The way out of what React removes, as the ref of its outermost element: the element comes back, deaf and without its
 * component, for as long as the animation of its class `leaving` takes.
 */
export function leaveSlowly(element: HTMLElement | null) {
  const parent = element?.parentElement;
  // React still has to take it off the page, and does so before the next picture.
  return () => queueMicrotask(leave);

  async function leave() {
    if (!element || element.isConnected || !parent?.isConnected) {
      return;
    }
    element.inert = true;
    element.classList.add('leaving');
    // First, so that a dialog that opens meanwhile lies above it.
    parent.prepend(element);
    await Promise.allSettled(element.getAnimations().map(({ finished }) => finished));
    element.remove();
  }
}
