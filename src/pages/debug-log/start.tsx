/** Shows the log. */
import { renderRoot } from '../render-root';
import { DebugLogView } from './DebugLogView';

document.title += ` - ${i18n('debugLog')}`;
renderRoot(<DebugLogView />);
