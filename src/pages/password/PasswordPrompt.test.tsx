import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { MivraPasswordPrompt } from './PasswordPrompt';

test('after a wrong password the field is empty and focused, and shows what it showed before', async () => {
  const onLogin = vi.fn().mockRejectedValue(new Error('Invalid password'));
  vi.stubGlobal('onLogin', onLogin);
  render(<MivraPasswordPrompt />);
  const field = () => screen.getByPlaceholderText('Enter password');

  await userEvent.click(screen.getByLabelText('Show password'));
  await userEvent.type(field(), ' wrong {Enter}');
  expect((await screen.findByRole('alert')).textContent).toBe('Invalid password');
  expect(onLogin).toHaveBeenCalledWith('wrong');
  expect(document.activeElement).toBe(field());
  expect(field()).toMatchObject({ value: '', type: 'text' });
});
