import { act, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { deferred } from '../../core/promises';
import { applyPassword } from '../../messaging/actions/app-password';
import { MivraPasswordDialog } from './MivraPasswordDialog';

vi.mock('../../messaging/actions/app-password');

test('the Tab key leads from password to password, and shows none on its way', async () => {
  render(<MivraPasswordDialog passwordAction="change" onOk={() => {}} onClose={() => {}} />);
  await userEvent.keyboard('old{Tab}new one{Tab} new one');
  const fields = [...document.querySelectorAll('input')];
  expect(fields.map(({ type, value }) => [type, value])).toEqual([
    ['password', 'old'],
    ['password', 'new one'],
    ['password', ' new one'],
  ]);
  await userEvent.keyboard('{Tab} ');
  expect(screen.getAllByRole('button', { pressed: true })).toHaveLength(1);
});

test('nobody who closes the dialog takes a change for given up that is under way', async () => {
  const changing = deferred<boolean>();
  vi.mocked(applyPassword).mockReturnValueOnce(changing.promise);
  const onClose = vi.fn();
  render(<MivraPasswordDialog passwordAction="set" onOk={() => {}} onClose={onClose} />);
  await userEvent.click(screen.getByText('Save'));
  await userEvent.keyboard('{Escape}');
  expect(onClose).not.toHaveBeenCalled();
  await act(async () => changing.resolve(false));
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});
