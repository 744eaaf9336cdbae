import { fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { EditMenu } from './EditMenu';

vi.mock('../../shell/page/connection', () => ({ send: vi.fn() }));

test.each([
  ['a field', <input key="0" defaultValue="words" />, ['Cut', 'Copy', 'Paste', 'Select all']],
  // What is typed there stays there.
  ['a password', <input key="0" type="password" defaultValue="words" />, ['Paste', 'Select all']],
  ['a text to read', <textarea key="0" readOnly defaultValue="words" />, ['Copy']],
  ['a box to tick', <input key="0" type="checkbox" />, []],
])('the menu of %s has what is possible there', async (_name, field, labels) => {
  document.queryCommandEnabled = () => false;
  const { container } = render(
    <>
      {field}
      <EditMenu />
    </>,
  );
  const element = container.firstElementChild as HTMLInputElement;
  element.focus();
  if (element.type !== 'checkbox') {
    element.setSelectionRange(0, 5);
  }
  fireEvent.contextMenu(element);
  await new Promise(resolve => setTimeout(resolve));
  expect(screen.queryAllByRole('menuitem').map(it => it.textContent)).toEqual(labels);
});
