/** What screens have around them, for tests of components and for fixtures: a store, the theme, and silent neighbours. */
import type { ReactNode } from 'react';
import { Provider, useSelector } from 'react-redux';
import {
  createInitialState,
  createStore,
  type MivraStore,
  type StoreState,
} from '../../src/state/store';
import { stateSurroundings } from '../../src/state/surroundings';
import { getTheme } from '../../src/state/theme';
import { MivraTheme } from '../../src/ui/theme/MivraTheme';

export const OUR_ID = `c7${'0'.repeat(64)}`;

/** A window without conversations, with whole slices in place of its own. */
export function createTestStore(slices: Partial<StoreState> = {}): MivraStore {
  stateSurroundings.fill({
    blocked: { getBlockedNumbers: () => [], getBlockedGroups: () => [] },
    media: {
      getAlreadyDecryptedMediaUrl: url => url,
      getDecryptedMediaUrl: async url => url,
      computePeaks: async (_url, barCount) => ({
        peaks: Array.from({ length: barCount }, (_, bar) => Math.abs(Math.sin(bar / 3))),
        duration: 19,
      }),
    },
  });
  return createStore({ ...createInitialState(OUR_ID, [], []), ...slices });
}

export function Stage({ store, children }: { store: MivraStore; children: ReactNode }) {
  return (
    <Provider store={store}>
      <ThemeOfStore>{children}</ThemeOfStore>
    </Provider>
  );
}

function ThemeOfStore({ children }: { children: ReactNode }) {
  return <MivraTheme mode={useSelector(getTheme)}>{children}</MivraTheme>;
}
