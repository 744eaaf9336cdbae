/** Pictures are decrypted and loaded once their message comes near the part of the timeline that shows. */
import { createContext, type ReactNode, useRef } from 'react';
import { useIsNear } from '../../kit/use-is-near';

export const IsMessageVisibleContext = createContext(false);

export function IsMessageVisibleProvider({ children }: { readonly children: ReactNode }) {
  const element = useRef<HTMLDivElement>(null);
  return (
    <div ref={element}>
      <IsMessageVisibleContext value={useIsNear(element)}>{children}</IsMessageVisibleContext>
    </div>
  );
}
