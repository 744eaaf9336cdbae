import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../../../tests/support/render';
import { ContextMenu, showContextMenu } from './ContextMenu';

test('the focus is back where it was when a menu closes, and before what it does', async () => {
  const focused: (Element | null)[] = [];
  const entries = [{ label: 'Delete', onClick: () => focused.push(document.activeElement) }];
  render(
    <>
      <button type="button" onClick={event => showContextMenu('a', event)}>
        Options
      </button>
      <ContextMenu id="a" entries={entries} />
      <ContextMenu id="b" entries={entries} />
    </>,
  );
  const opener = screen.getByText('Options');
  const openByKeyboard = async () => {
    opener.focus();
    fireEvent.click(opener, { detail: 0 });
    await screen.findByRole('menu');
    // The other menu hears of a closing a moment later.
    await new Promise(resolve => setTimeout(resolve));
    fireEvent.keyDown(window, { key: 'ArrowDown' });
    expect(document.activeElement).toBe(screen.getByRole('menuitem'));
  };
  await openByKeyboard();
  fireEvent.keyDown(window, { key: 'Escape' });
  await waitFor(() => expect(document.activeElement).toBe(opener));
  await openByKeyboard();
  fireEvent.keyDown(screen.getByRole('menuitem'), { key: 'Enter' });
  expect(focused).toEqual([opener]);
});
