/**
 * Scrolls the messages smoothly. What the browser scrolls it moves beside the page: whoever begins just when a page of
 * messages joins is thrown by its height, since the browser still goes by the positions before.
 */
import { type RefObject, useState } from 'react';
import { notePlace } from './reader-place';

/** After this time a good third of the way is left. */
const GLIDE_MS = 70;

export interface Glide {
  /** Lengthens the way by a distance in pixels, up to `most`. */
  by(distance: number, most?: number): void;
  end(): void;
}

export const useGlide = (container: RefObject<HTMLElement | null>): Glide =>
  useState(() => createGlide(container))[0];

function createGlide(container: RefObject<HTMLElement | null>): Glide {
  let left = 0;
  let nextStep = 0;

  // Where the way ends is another position when messages above it have come or gone meanwhile.
  function goOn(since: number) {
    nextStep = requestAnimationFrame(now => {
      const list = container.current;
      if (!list) {
        return;
      }
      const before = list.scrollTop;
      // The frame may have begun before the input came.
      const elapsed = Math.max(1, now - since);
      const part = left * (1 - Math.exp(-elapsed / GLIDE_MS));
      list.scrollTop += Math.sign(part) * Math.max(1, Math.abs(part));
      // Else whoever leaves the end could be taken back there.
      notePlace(list);
      const moved = list.scrollTop - before;
      left -= moved;
      if (moved === 0 || Math.abs(left) < 1) {
        left = 0;
      } else {
        goOn(now);
      }
    });
  }

  return {
    by(distance, most = Number.POSITIVE_INFINITY) {
      const isMoving = left !== 0;
      left = Math.max(-most, Math.min(left + distance, most));
      if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
        container.current?.scrollBy(0, left);
        left = 0;
      } else if (!isMoving) {
        goOn(performance.now());
      }
    },
    end() {
      cancelAnimationFrame(nextStep);
      left = 0;
    },
  };
}
