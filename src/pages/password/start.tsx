/** Shows the password prompt. */
import { createRoot } from 'react-dom/client';
import { MivraPasswordPrompt } from './PasswordPrompt';

export function start(): void {
  const root = document.getElementById('root');
  if (!root) {
    console.error('Root container not found');
    return;
  }
  createRoot(root).render(<MivraPasswordPrompt />);
}
