import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../tests/support/props';
import { conversationAdded } from '../../state/conversations';
import type { MivraStore } from '../../state/store';
import { OverlayClosedGroup } from './OverlayClosedGroup';

const NAMES = ['Maren', 'Emil', 'Priya', 'Oskar', 'Wilhelmina von und zu Oberwittelsbach', 'محمد'];

function meet(store: MivraStore, count: number): void {
  for (let number = 0; number < count; number += 1) {
    const id = `c7${String(number).padStart(64, 'a')}`;
    const profileName = NAMES[number] ?? `Contact ${number}`;
    const activeAt = 2_000_000_000_000 - number;
    store.dispatch(
      conversationAdded({ id, data: makeConversation({ id, profileName, activeAt }) }),
    );
  }
}

const show = (height: number) => (
  <div style={{ display: 'flex', height }}>
    <OverlayClosedGroup />
  </div>
);

export default {
  'without contacts': () => show(700),
  'many contacts': store => {
    meet(store, 200);
    return show(700);
  },
  'low window': store => {
    meet(store, 3);
    return show(400);
  },
} satisfies Fixtures;
