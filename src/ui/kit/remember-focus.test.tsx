import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { rememberFocus } from './remember-focus';

const List = ({ names }: { readonly names: readonly string[] }) => (
  <ul>
    {names.map(name => (
      <li key={name}>
        <button type="button">{name}</button>
      </li>
    ))}
  </ul>
);

test.each([
  [['a', 'b', 'c'], 'b'],
  [['a', 'c'], 'c'],
  [['a'], 'a'],
])('with %j left, the focus comes back to "%s"', (left, expected) => {
  const { rerender } = render(<List names={['a', 'b', 'c']} />);
  screen.getByText('b').focus();
  const giveBack = rememberFocus();
  (document.activeElement as HTMLElement).blur();
  rerender(<List names={left} />);
  giveBack();
  expect(document.activeElement?.textContent).toBe(expected);
});

test('what the user pressed half out of view does not move when the focus comes back', () => {
  render(<List names={['a']} />);
  const button = screen.getByText('a');
  button.focus();
  const giveBack = rememberFocus();
  const focus = vi.spyOn(button, 'focus');
  giveBack();
  expect(focus).toHaveBeenCalledWith({ preventScroll: true });
});
