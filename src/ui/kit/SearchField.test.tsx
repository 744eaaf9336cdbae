import { fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { render } from '../../../tests/support/render';
import { SearchField } from './SearchField';
import { VirtualRows } from './VirtualRows';

const names = Array.from({ length: 1000 }, (_, index) => `Ann ${index}`);

function Names() {
  const [text, setText] = useState('');
  const rows = names.filter(name => name.includes(text)).map(id => ({ id, height: 50 }));
  return (
    <div>
      <SearchField value={text} label="Search" onChange={setText} />
      <VirtualRows rows={rows}>
        {({ id }, tabIndex) => (
          <button type="button" tabIndex={tabIndex}>
            {id}
          </button>
        )}
      </VirtualRows>
    </div>
  );
}

test('what is found next shows from its beginning, for the keyboard, too', async () => {
  render(<Names />);
  const field = screen.getByRole('textbox');
  const scroller = screen.getByRole('list').parentElement as HTMLElement;
  await userEvent.type(field, '99{ArrowDown}');
  expect(document.activeElement?.textContent).toBe('Ann 99');

  scroller.scrollTop = 400;
  fireEvent.scroll(scroller);
  await userEvent.type(field, '{Backspace}');
  expect(scroller.scrollTop).toBe(0);
  fireEvent.scroll(scroller);
  await userEvent.type(field, '{ArrowDown}');
  expect(document.activeElement?.textContent).toBe('Ann 9');
});
