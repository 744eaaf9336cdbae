/** Shows a window's component in place of its loading screen, or of the component before. */
import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { EditMenu } from '../ui/kit/EditMenu';
import '../ui/theme/fonts.css';

let root: Root | undefined;

export function renderRoot(view: ReactNode): void {
  const container = document.getElementById('root');
  if (!container) {
    console.error('Root container not found');
    return;
  }
  root ??= createRoot(container);
  root.render(
    <>
      {view}
      <EditMenu />
    </>,
  );
}
