/** Shows a window's component in place of its loading screen. */
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import '../ui/theme/fonts.css';

export function renderRoot(view: ReactNode): void {
  const root = document.getElementById('root');
  if (!root) {
    console.error('Root container not found');
    return;
  }
  createRoot(root).render(view);
}
