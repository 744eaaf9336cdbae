/**
 * The ref of an element that plays a track. Each track has an element to itself: one that plays a whole stream is silent
 * until the stream's first picture comes, and with a camera that is off none does.
 */
import { type RefObject, useEffect, useRef } from 'react';

export function usePlayed<Element extends HTMLMediaElement>(
  track: MediaStreamTrack | undefined,
): RefObject<Element | null> {
  const ref = useRef<Element>(null);
  useEffect(() => {
    const element = ref.current;
    if (element && track) {
      element.srcObject = new MediaStream([track]);
      return () => {
        element.srcObject = null;
      };
    }
  }, [track]);
  return ref;
}
