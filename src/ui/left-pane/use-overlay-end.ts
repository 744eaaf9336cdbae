/** Gives what takes an overlay away and brings the conversations back. Escape does it, too. */
import { useEffect, useRef, useState } from 'react';
import { useDispatch } from 'react-redux';
import { SectionType, showLeftPaneSection } from '../../state/section';
import { rememberFocus } from '../kit/remember-focus';
import { useEscape } from '../kit/use-escape';

export function useOverlayEnd(): () => void {
  const dispatch = useDispatch();
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  function close() {
    // What it waited for may end when the user is in another section.
    if (isShown.current) {
      dispatch(showLeftPaneSection(SectionType.Message));
    }
  }
  const [giveFocusBack] = useState(rememberFocus);
  useEscape(() => {
    close();
    giveFocusBack();
  });
  return close;
}
