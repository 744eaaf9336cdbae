import { fireEvent, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { render } from '../../../tests/support/render';
import { ContextMenu, showContextMenu } from './ContextMenu';

test('by keyboard a menu opens at its first entry, and leads back when it closes, before anything happens', async () => {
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
    expect(document.activeElement).toBe(screen.getByRole('menuitem'));
  };
  await openByKeyboard();
  fireEvent.keyDown(window, { key: 'Escape' });
  await waitFor(() => expect(document.activeElement).toBe(opener));
  await openByKeyboard();
  // Else the browser would click what has the focus by then.
  expect(fireEvent.keyDown(screen.getByRole('menuitem'), { key: 'Enter' })).toBe(false);
  expect(focused).toEqual([opener]);
});

test('the Tab key leads nowhere while a menu shows, also one that the pointer opened', async () => {
  render(
    <>
      <button type="button" onClick={event => showContextMenu('f', event)}>
        Options
      </button>
      <ContextMenu id="f" entries={[{ label: 'Reply' }]} />
    </>,
  );
  const opener = screen.getByText('Options');
  const leadsOn = () => fireEvent.keyDown(opener, { key: 'Tab' });
  fireEvent.click(opener, { detail: 1 });
  await screen.findByRole('menu');
  expect(leadsOn()).toBe(false);
  fireEvent.keyDown(window, { key: 'Escape' });
  await waitFor(() => expect(leadsOn()).toBe(true));
});

test('a menu whose subject goes leads back to its opener', async () => {
  const draw = (hasMenu: boolean) => (
    <>
      <button type="button" onClick={event => showContextMenu('e', event)}>
        Options
      </button>
      {hasMenu && <ContextMenu id="e" entries={[{ label: 'Reply' }]} />}
    </>
  );
  const { rerender } = render(draw(true));
  const opener = screen.getByText('Options');
  opener.focus();
  fireEvent.click(opener, { detail: 0 });
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Reply'));
  rerender(draw(false));
  expect(document.activeElement).toBe(opener);
});

test.each([
  ['ltr', 'ArrowRight', 'ArrowLeft'],
  ['rtl', 'ArrowLeft', 'ArrowRight'],
])('in a window that runs %s %s leads into a submenu, %s out of it', async (dir, into, out) => {
  document.dir = dir;
  onTestFinished(() => {
    document.dir = '';
  });
  const entries = [{ label: 'Timer', entries: [{ label: 'OFF' }] }];
  render(
    <>
      <button type="button" onClick={event => showContextMenu('d', event)}>
        Options
      </button>
      <ContextMenu id="d" entries={entries} />
    </>,
  );
  fireEvent.click(screen.getByText('Options'), { detail: 0 });
  await screen.findByRole('menu');
  const press = (key: string) => fireEvent.keyDown(document.activeElement as Element, { key });
  await waitFor(() => expect(document.activeElement?.textContent).toBe('TimerOFF'));
  press(into);
  await waitFor(() => expect(document.activeElement?.textContent).toBe('OFF'));
  press(out);
  await waitFor(() => expect(document.activeElement?.textContent).toBe('TimerOFF'));
});

function Pinning() {
  const [isPinned, setIsPinned] = useState(false);
  const label = isPinned ? 'Unpin' : 'Pin';
  return <ContextMenu id="c" entries={[{ label, onClick: () => setIsPinned(!isPinned) }]} />;
}

test('a menu closes also when the chosen entry goes with what it does', async () => {
  render(
    <>
      <button type="button" onClick={event => showContextMenu('c', event)}>
        Options
      </button>
      <Pinning />
    </>,
  );
  fireEvent.click(screen.getByText('Options'));
  fireEvent.click(await screen.findByText('Pin'));
  await screen.findByText('Unpin');
  const menu = screen.getByRole('menu');
  await waitFor(() => expect(menu.className).toContain('willLeave'));
  fireEvent.animationEnd(menu);
  expect(screen.queryByRole('menu')).toBeNull();
});
