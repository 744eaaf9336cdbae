import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../../../tests/support/render';
import { People } from './People';

test('of thousands who wrote, a few show until the reader scrolls on', () => {
  const names = Array.from({ length: 3000 }, (_, index) => `Stranger ${index}`);
  render(<People of={names}>{name => <li key={name}>{name}</li>}</People>);
  const count = screen.getAllByRole('listitem').length;
  expect(count).toBeLessThan(100);
  fireEvent.scroll(screen.getByRole('list'));
  expect(screen.getAllByRole('listitem').length).toBeGreaterThan(count);
});
