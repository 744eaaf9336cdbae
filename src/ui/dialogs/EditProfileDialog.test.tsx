import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { makeConversation } from '../../../tests/support/props';
import { render } from '../../../tests/support/render';
import { createTestStore, OUR_ID } from '../../../tests/support/stage';
import { commitProfileEdits } from '../../messaging/actions/own-profile';
import { conversationAdded } from '../../state/conversations';
import { EditProfileDialog } from './EditProfileDialog';

vi.mock('../../messaging/actions/own-profile', () => ({ commitProfileEdits: vi.fn() }));
vi.mock('../../messaging/attachments/avatars', () => ({
  pickFileForAvatar: async () => 'blob:new',
}));

test('a new picture does not bring a name with it that was given up', async () => {
  const store = createTestStore();
  const us = makeConversation({ id: OUR_ID, isMe: true, profileName: 'Jonas' });
  store.dispatch(conversationAdded({ id: OUR_ID, data: us }));
  render(<EditProfileDialog onClose={() => {}} />, store);
  const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));
  await press('Edit name');
  await userEvent.type(screen.getByRole('textbox'), 'than');
  await press('Show QR');
  await press('Edit');
  expect(commitProfileEdits).toHaveBeenCalledExactlyOnceWith('Jonas', 'Jonas', 'blob:new');
});
