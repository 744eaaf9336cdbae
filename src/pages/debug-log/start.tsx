/** Shows the log. */
import { renderRoot } from '../render-root';
import { DebugLogView } from './DebugLogView';

export function start(): void {
  document.title += ` - ${i18n('debugLog')}`;
  renderRoot(<DebugLogView />);
}
