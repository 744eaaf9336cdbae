import { fireEvent, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import type { DrawnMenuItem } from '../../shell/menu';
import { runMenuItem } from '../../shell/page/application-menu';
import { MenuBar } from './MenuBar';

vi.mock('../../shell/page/application-menu', () => ({ runMenuItem: vi.fn() }));

const item = (label: string, isDisabled = false): DrawnMenuItem => ({
  id: label,
  label,
  isDisabled,
  isNative: false,
});

const menus = [
  { label: '&File', items: [item('Quit')] },
  { label: '&Help', items: [item('Support', true), item('About')] },
];

test('the arrow keys lead from menu to menu, and the field has its focus back before anything happens', async () => {
  render(
    <MenuBar menus={menus}>
      <input aria-label="field" />
    </MenuBar>,
  );
  const field = screen.getByLabelText('field');
  field.focus();
  const focused: (Element | null)[] = [];
  vi.mocked(runMenuItem).mockImplementation(() => focused.push(document.activeElement));

  fireEvent.keyDown(field, { key: 'f', altKey: true });
  await screen.findByText('Quit');
  fireEvent.keyDown(document.body, { key: 'ArrowLeft' });
  fireEvent.click(await screen.findByText('Support'));
  expect(focused).toEqual([]);
  fireEvent.click(screen.getByText('About'));
  expect(runMenuItem).toHaveBeenCalledExactlyOnceWith(menus[1]?.items[1]);
  expect(focused).toEqual([field]);
  await waitFor(() => expect(screen.queryByRole('menubar')).toBeNull());
});

test('from the bar the arrow key leads to the first entry of a menu', async () => {
  const items = [item('Show Log'), item('Quit')];
  render(<MenuBar menus={[{ label: '&File', items }]}>{null}</MenuBar>);
  await userEvent.keyboard('{Alt}');
  await waitFor(() => expect(document.activeElement?.textContent).toBe('File'));
  await userEvent.keyboard('{ArrowDown}');
  expect(document.activeElement?.textContent).toBe('Show Log');
});
