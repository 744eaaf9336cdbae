/** Gives what takes an overlay away and brings the conversations back. Escape does it, too. */
import { useDispatch } from 'react-redux';
import { SectionType, showLeftPaneSection } from '../../state/section';
import { useEscape } from '../kit/use-escape';

export function useOverlayEnd(): () => void {
  const dispatch = useDispatch();
  function close() {
    dispatch(showLeftPaneSection(SectionType.Message));
  }
  useEscape(close);
  return close;
}
