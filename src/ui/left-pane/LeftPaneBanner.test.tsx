import { fireEvent, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { createTestStore } from '../../../tests/support/stage';
import { Data } from '../../data/data';
import { isSignWithRecoveryPhrase } from '../../data/item-store';
import { copyRecoveryPhrase } from '../../messaging/actions/recovery-phrase';
import { MivraSettingCategory } from '../../state/section';
import type { MivraStore } from '../../state/store';
import { RecoveryPhrase } from '../dialogs/MivraSeedModal';
import { LeftPaneBanner } from './LeftPaneBanner';

vi.mock('../../data/item-store', async importOriginal => ({
  ...(await importOriginal<object>()),
  isSignWithRecoveryPhrase: vi.fn(() => false),
  getCurrentRecoveryPhrase: () => 'anchor velvet ginger',
}));
vi.mock('../../shell/page/clipboard', () => ({ clipboard: { writeText: vi.fn() } }));

let store: MivraStore;
const findButton = () => screen.queryByText('Reveal Recovery Phrase');

beforeEach(() => {
  store = createTestStore();
  vi.stubGlobal('inboxStore', store);
});

test.each([
  ['a hash', null, MivraSettingCategory.RecoverySeed],
  [null, {}, undefined],
])('asks on; with the password %j the settings ask for it first', async (hash, dialog, page) => {
  vi.spyOn(Data, 'getPasswordHash').mockResolvedValueOnce(hash);
  render(<LeftPaneBanner />, store);
  await userEvent.click(screen.getByText('Reveal Recovery Phrase'));
  expect(store.getState().modals.recoveryPhraseModal).toEqual(dialog);
  expect(store.getState().section.focusedSettingsSection).toBe(page);
  expect(findButton()).toBeTruthy();
});

test.each([
  ['by the button', copyRecoveryPhrase],
  [
    'by hand',
    () => {
      const phrase = screen.getByText('anchor velvet ginger');
      getSelection()?.selectAllChildren(phrase);
      fireEvent.copy(phrase);
    },
  ],
])(
  'it shows until the phrase is copied %s, and never to whoever restored the account',
  async (_way, copy) => {
    const { rerender } = render(<LeftPaneBanner />, store);
    expect(findButton()).toBeTruthy();
    vi.mocked(isSignWithRecoveryPhrase).mockReturnValueOnce(true);
    rerender(<LeftPaneBanner key="restored" />);
    expect(findButton()).toBeNull();
    rerender(
      <>
        <LeftPaneBanner />
        <RecoveryPhrase />
      </>,
    );
    expect(findButton()).toBeTruthy();
    await copy();
    await waitFor(() => expect(findButton()).toBeNull());
  },
);
