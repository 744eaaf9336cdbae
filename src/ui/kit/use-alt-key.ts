/** Alt as the key to the menu. */
import { useEffect, useRef } from 'react';
import { useWindowKey } from './use-window-key';

/** `onAlone` hears of Alt without any other key, `onLetter` of a letter with it, and tells whether it took that. */
export function useAltKey(onAlone: () => void, onLetter: (letter: string) => boolean): void {
  const isAlone = useRef(false);
  useEffect(() => {
    const spoil = () => {
      isAlone.current = false;
    };
    // Alt also moves windows with the mouse, and goes from one to the next.
    addEventListener('pointerdown', spoil);
    addEventListener('blur', spoil);
    return () => {
      removeEventListener('pointerdown', spoil);
      removeEventListener('blur', spoil);
    };
  }, []);
  useWindowKey(event => {
    const hasOthers = event.ctrlKey || event.shiftKey || event.metaKey;
    isAlone.current = event.key === 'Alt' && !hasOthers;
    if (event.altKey && !hasOthers && onLetter(event.key.toUpperCase())) {
      event.preventDefault();
    }
  });
  useWindowKey(event => {
    if (event.key === 'Alt' && isAlone.current) {
      isAlone.current = false;
      event.preventDefault();
      onAlone();
    }
  }, 'keyup');
}
