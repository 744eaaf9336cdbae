/** Draws a component on a page with a store, a theme and texts. */
import { render as renderAlone } from '@testing-library/react';
import type { ReactNode } from 'react';
import { createTestStore, Stage } from './stage';

export function render(view: ReactNode, store = createTestStore()) {
  const wrapper = ({ children }: { children: ReactNode }) => (
    <Stage store={store}>{children}</Stage>
  );
  return { store, ...renderAlone(view, { wrapper }) };
}
