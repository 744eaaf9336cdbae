import { act, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { createTestStore } from '../../../tests/support/stage';
import { deferred } from '../../core/promises';
import { addModerator } from '../../messaging/actions/moderation';
import { updateAddModeratorsModal } from '../../state/modals';
import { ModalContainer } from './ModalContainer';

vi.mock('../../messaging/actions/moderation');

test('a dialog that was given up closes no later one when its answer comes', async () => {
  const store = createTestStore();
  const open = (conversationId: string) =>
    act(() => void store.dispatch(updateAddModeratorsModal({ conversationId })));
  const answer = deferred<boolean>();
  vi.mocked(addModerator).mockReturnValueOnce(answer.promise);
  render(<ModalContainer />, store);
  open('one room');
  await userEvent.keyboard('c7{Enter}{Escape}');
  expect(screen.queryByRole('textbox')).toBeNull();
  open('another room');
  await userEvent.keyboard('c7ab');
  await act(async () => answer.resolve(true));
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'c7ab');
});
