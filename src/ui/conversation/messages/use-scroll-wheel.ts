/** Scrolls the messages by the wheel of a mouse. */
import { type RefObject, useEffect } from 'react';
import { hideContextMenus } from '../../kit/ContextMenu';
import { getWindowZoom } from '../../kit/window-zoom';
import type { Glide } from './glide';

export function useScrollWheel(container: RefObject<HTMLElement | null>, glide: Glide): void {
  useEffect(() => {
    const list = container.current;
    const scroll = (event: WheelEvent) => {
      if (isNotch(event) && !event.ctrlKey) {
        event.preventDefault();
        hideContextMenus();
        glide.by(event.deltaY / getWindowZoom());
      }
    };
    list?.addEventListener('wheel', scroll, { passive: false });
    return () => list?.removeEventListener('wheel', scroll);
  }, [container, glide]);
}

/** 120 in this older measure. What comes from a touchpad is smooth already, and leads to no goal. */
const isNotch = ({
  deltaMode,
  wheelDeltaY = 0,
}: WheelEvent & { readonly wheelDeltaY?: number }): boolean =>
  deltaMode === WheelEvent.DOM_DELTA_PIXEL && wheelDeltaY !== 0 && wheelDeltaY % 120 === 0;
