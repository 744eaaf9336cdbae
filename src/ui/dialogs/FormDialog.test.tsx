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

test('a dialog that opens below another one leaves it the keys', async () => {
  const { rerender } = render([<Dialog key="b" title="upper" />]);
  rerender([<Dialog key="a" title="lower" />, <Dialog key="b" title="upper" />]);
  heard.mockClear();
  await userEvent.keyboard('{Enter}{Escape}');
  expect(heard.mock.calls.flat()).toEqual(['upper answered', 'upper closed']);
  rerender([<Dialog key="a" title="lower" />]);
  expect(document.activeElement).toBe(screen.getByRole('dialog'));
});

test('after several dialogs in turn the focus is back where the first one was opened', () => {
  const opener = <button key="opener" type="button" />;
  const { rerender } = render([opener]);
  screen.getByRole('button').focus();
  for (const title of ['first', 'second', 'third']) {
    rerender([opener, <Dialog key={title} title={title} />]);
    expect(document.activeElement).toBe(screen.getByRole('dialog'));
  }
  rerender([opener]);
  expect(document.activeElement).toBe(screen.getByRole('button'));
});
