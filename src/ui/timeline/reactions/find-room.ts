/** What opens above a part of a message must not leave the timeline, which would cut it off. */
import { getWindowZoom } from '../../kit/window-zoom';

export const ENOUGH_ROOM = { shift: 0, isBelow: false };

/** How far it has to move sideways, and whether it has to open below instead. */
export function findRoom(element: Element | null): typeof ENOUGH_ROOM {
  const row = element?.closest('article');
  const timeline = row?.closest('[role="log"]')?.parentElement;
  if (!element || !row || !timeline) {
    return ENOUGH_ROOM;
  }
  const place = element.getBoundingClientRect();
  const { left, right } = row.getBoundingClientRect();
  const shift = Math.max(left - place.left, Math.min(0, right - place.right));
  return {
    shift: shift / getWindowZoom(),
    isBelow: place.top < timeline.getBoundingClientRect().top,
  };
}
