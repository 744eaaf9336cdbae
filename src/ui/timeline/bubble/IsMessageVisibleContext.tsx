/** Pictures are decrypted and loaded once their message comes near the part of the timeline that shows. */
import { createContext, type ReactNode, useEffect, useRef, useState } from 'react';

/** Whether it has ever been near: what is loaded stays. */
export const IsMessageVisibleContext = createContext(false);

const MARGIN = '500px 0px';

export function IsMessageVisibleProvider({ children }: { readonly children: ReactNode }) {
  const element = useRef<HTMLDivElement>(null);
  const [isVisible, setIsVisible] = useState(false);
  useEffect(() => {
    const observer = new IntersectionObserver(
      entries => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) {
          setIsVisible(true);
          observer.disconnect();
        }
      },
      // The list scrolls inside the window, so its own edge counts as well.
      { rootMargin: MARGIN, scrollMargin: MARGIN } as IntersectionObserverInit,
    );
    if (element.current) {
      observer.observe(element.current);
    }
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={element}>
      <IsMessageVisibleContext value={isVisible}>{children}</IsMessageVisibleContext>
    </div>
  );
}
