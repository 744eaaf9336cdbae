import { screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { createTestStore } from '../../../tests/support/stage';
import { Data } from '../../data/data';
import { isSignWithRecoveryPhrase } from '../../data/item-store';
import { copyRecoveryPhrase } from '../../messaging/actions/recovery-phrase';
import { MivraSettingCategory } from '../../state/section';
import { LeftPaneBanner } from './LeftPaneBanner';

vi.mock('../../data/item-store', async importOriginal => ({
  ...(await importOriginal<object>()),
  isSignWithRecoveryPhrase: vi.fn(() => false),
  getCurrentRecoveryPhrase: () => 'anchor velvet ginger',
}));
vi.mock('../../shell/page/clipboard', () => ({ clipboard: { writeText: vi.fn() } }));

const store = createTestStore();
const findButton = () => screen.queryByText('Reveal Recovery Phrase');

beforeEach(() => {
  vi.stubGlobal('inboxStore', store);
});

test('a password stands before the phrase here, too', async () => {
  const getHash = vi.spyOn(Data, 'getPasswordHash').mockResolvedValueOnce('a hash');
  render(<LeftPaneBanner />, store);
  await userEvent.click(screen.getByText('Reveal Recovery Phrase'));
  expect(store.getState().modals.recoveryPhraseModal).toBeNull();
  expect(store.getState().section.focusedSettingsSection).toBe(MivraSettingCategory.RecoverySeed);

  getHash.mockResolvedValueOnce(null);
  await userEvent.click(screen.getByText('Reveal Recovery Phrase'));
  expect(store.getState().modals.recoveryPhraseModal).toEqual({});
});

test('it shows until the phrase is copied, and never to whoever restored the account', async () => {
  const { rerender } = render(<LeftPaneBanner />, store);
  expect(findButton()).toBeTruthy();
  vi.mocked(isSignWithRecoveryPhrase).mockReturnValueOnce(true);
  rerender(<LeftPaneBanner key="restored" />);
  expect(findButton()).toBeNull();
  rerender(<LeftPaneBanner />);
  await copyRecoveryPhrase();
  await waitFor(() => expect(findButton()).toBeNull());
});
