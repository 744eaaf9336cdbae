import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { render } from '../../../tests/support/render';
import { VirtualRows } from './VirtualRows';

const rows = Array.from({ length: 1000 }, (_, index) => ({ id: `row ${index}`, height: 50 }));

const list = (shown: readonly { id: string; height: number; isHeading?: boolean }[]) => (
  <VirtualRows rows={shown}>
    {({ id, isHeading }, tabIndex) =>
      isHeading ? (
        id
      ) : (
        <button type="button" tabIndex={tabIndex}>
          {id}
        </button>
      )
    }
  </VirtualRows>
);

const getFocused = () => document.activeElement?.textContent;

test('the keyboard enters once, and reaches rows that are not drawn', async () => {
  render(
    <>
      {list(rows)}
      <button type="button">after the list</button>
    </>,
  );
  expect(screen.getAllByRole('listitem').length).toBeLessThan(40);
  await userEvent.tab();
  expect(getFocused()).toBe('row 0');
  await userEvent.keyboard('{End}');
  expect(getFocused()).toBe('row 999');
  await userEvent.keyboard('{ArrowUp}{PageUp}');
  expect(getFocused()).toBe('row 990');
  await userEvent.tab();
  expect(getFocused()).toBe('after the list');
});

test('headings are passed over, and a row keeps the focus in a new order', async () => {
  const heading = { id: 'found', height: 30, isHeading: true };
  const { rerender } = render(list([heading, ...rows.slice(0, 3)]));
  await userEvent.tab();
  await userEvent.keyboard('{ArrowDown}');
  expect(getFocused()).toBe('row 1');
  rerender(list(rows.slice(0, 3).toReversed()));
  expect(getFocused()).toBe('row 1');
  await userEvent.keyboard('{ArrowDown}');
  expect(getFocused()).toBe('row 0');
});

test('when the row with the focus goes, the next one takes over', async () => {
  const { rerender } = render(list(rows));
  await userEvent.tab();
  await userEvent.keyboard('{ArrowDown}');
  rerender(list(rows.toSpliced(1, 1)));
  expect(getFocused()).toBe('row 2');
  await userEvent.keyboard('{ArrowDown}');
  expect(getFocused()).toBe('row 3');
});
