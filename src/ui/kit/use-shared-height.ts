/** Tells the styles of the whole window how high an element is, so that what it lies on can make room for it. */
import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Gives what to attach to the element, which is there as long as the component. */
export function useSharedHeight<Type extends HTMLElement>(
  property: '--call-height' | '--toasts-height',
): RefObject<Type | null> {
  const ref = useRef<Type>(null);
  useLayoutEffect(() => {
    const { style } = document.documentElement;
    const observer = new ResizeObserver(() =>
      style.setProperty(property, `${ref.current?.offsetHeight}px`),
    );
    if (ref.current) {
      observer.observe(ref.current);
    }
    return () => {
      observer.disconnect();
      style.removeProperty(property);
    };
  }, [property]);
  return ref;
}
