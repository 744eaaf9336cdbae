/** Shows the log. */
import { createRoot } from 'react-dom/client';
import { DebugLogView } from './DebugLogView';

export function start(): void {
  document.title += ` - ${i18n('debugLog')}`;
  const root = document.getElementById('root');
  if (!root) {
    console.error('Root container not found');
    return;
  }
  createRoot(root).render(<DebugLogView />);
}
