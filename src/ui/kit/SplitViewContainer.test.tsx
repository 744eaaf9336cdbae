import { fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { SplitViewContainer } from './SplitViewContainer';

test('the divider stays within the view, for the pointer and the keyboard', () => {
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(800);
  render(<SplitViewContainer top="top" bottom="bottom" />);
  const divider = screen.getByRole('separator');
  const getHeight = () => Number(divider.getAttribute('aria-valuenow'));
  const drag = (from: number, to: number) => {
    fireEvent.mouseDown(divider, { clientY: from });
    fireEvent.mouseMove(document, { clientY: to });
    fireEvent.mouseUp(document);
    return getHeight();
  };
  const press = (key: string) => {
    fireEvent.keyDown(divider, { key });
    return getHeight();
  };
  expect(getHeight()).toBe(400);
  expect([drag(400, 450), drag(450, 0), press('ArrowUp'), press('ArrowDown')]).toEqual([
    ...[450, 200, 200, 210],
  ]);
  expect([drag(210, 2000), press('ArrowDown')]).toEqual([800, 800]);
  fireEvent.mouseMove(document, { clientY: 300 });
  expect(getHeight()).toBe(800);
});
