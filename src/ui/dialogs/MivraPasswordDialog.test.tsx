import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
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
