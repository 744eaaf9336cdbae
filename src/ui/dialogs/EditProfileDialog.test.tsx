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

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));

async function editName(profileName: string) {
  const store = createTestStore();
  const us = makeConversation({ id: OUR_ID, isMe: true, profileName });
  store.dispatch(conversationAdded({ id: OUR_ID, data: us }));
  render(<EditProfileDialog onClose={() => {}} />, store);
  await press('Edit name');
  return screen.getByRole('textbox');
}

test('a new picture does not bring a name with it that was given up', async () => {
  await userEvent.type(await editName('Jonas'), 'than');
  await press('Show QR');
  await press('Edit');
  expect(commitProfileEdits).toHaveBeenCalledExactlyOnceWith('Jonas', 'Jonas', 'blob:new');
});

test('a name of another program keeps its letters while it is changed', async () => {
  const field = await editName('Анна😀 Ли');
  await userEvent.type(field, 'é2');
  await userEvent.type(field, 'и3', { initialSelectionStart: 4 });
  await userEvent.type(field, '{Backspace}', { initialSelectionStart: 7 });
  expect(field).toHaveProperty('value', 'Анна3 Ли2');
  expect(screen.getByRole('alert')).toBeTruthy();
});
