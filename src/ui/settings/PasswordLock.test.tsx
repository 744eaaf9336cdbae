import { screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { generateHash } from '../../core/password-rules';
import { Data } from '../../data/data';
import { getToasts } from '../../state/toasts';
import { PasswordLock } from './PasswordLock';

test('the right password opens it, and nothing tells of the wrong one any more', async () => {
  vi.spyOn(Data, 'getPasswordHash').mockResolvedValue(generateHash('lamp oil 7'));
  const onUnlock = vi.fn();
  render(<PasswordLock onUnlock={onUnlock} />);
  await userEvent.type(screen.getByLabelText('Enter your password'), 'lamp oil{Enter}');
  await waitFor(() => expect(getToasts()).toMatchObject([{ id: 'invalidPassword' }]));
  await userEvent.keyboard(' 7{Enter}');
  await waitFor(() => expect(onUnlock).toHaveBeenCalledOnce());
  expect(getToasts()).toEqual([]);
});
