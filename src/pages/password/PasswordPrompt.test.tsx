import { act, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { onLogin } from './bridge';
import { MivraPasswordPrompt } from './PasswordPrompt';

vi.mock('./bridge', () => ({ onLogin: vi.fn() }));

test('after a wrong password the field is empty and focused, and shows what it showed before', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  vi.mocked(onLogin).mockRejectedValue(new Error('Invalid password'));
  render(<MivraPasswordPrompt />);
  const field = () => screen.getByPlaceholderText('Enter password');

  await userEvent.click(screen.getByLabelText('Show password'));
  await userEvent.type(field(), ' wrong {Enter}');
  expect((await screen.findByRole('alert')).textContent).toBe('Invalid password');
  expect(onLogin).toHaveBeenCalledWith('wrong');
  await waitFor(() => expect(document.activeElement).toBe(field()));
  expect(field()).toMatchObject({ value: '', type: 'text' });
  // Whoever looks up from the keyboard still reads it.
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(screen.getByRole('alert')).toBeTruthy();
});
