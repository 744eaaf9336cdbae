import { screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { useEnter } from '../kit/use-enter';
import { FormDialog } from './FormDialog';

const heard = vi.fn();

function Page() {
  useEnter(() => heard('page'));
  return null;
}

const Dialog = ({ title }: { title: string }) => (
  <FormDialog
    title={title}
    onAnswer={() => {
      heard(`${title} answered`);
      return false;
    }}
    onClose={() => heard(`${title} closed`)}
  >
    {title}
  </FormDialog>
);

test('of what lies above each other, only the topmost hears Enter and Escape', async () => {
  const { rerender } = render([<Page key="page" />]);
  await userEvent.keyboard('{Enter}{Escape}');
  rerender([<Page key="page" />, <Dialog key="a" title="lower" />]);
  await userEvent.keyboard('{Enter}{Escape}');
  rerender([
    <Page key="page" />,
    <Dialog key="a" title="lower" />,
    <Dialog key="b" title="upper" />,
  ]);
  expect(screen.getAllByRole('dialog')).toHaveLength(2);
  await userEvent.keyboard('{Enter}{Escape}');
  expect(heard.mock.calls.flat()).toEqual([
    'page',
    'lower answered',
    'lower closed',
    'upper answered',
    'upper closed',
  ]);
});
