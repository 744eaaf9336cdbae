import { expect, test } from 'vitest';
import { findPickerPlace } from './ReactionPicker';

test.each([
  ['where there is room', 500, 300, { left: 260, top: 261 }],
  ['above the composer', 500, 600, { left: 260, top: 243 }],
  ['below the upper edge', 500, 20, { left: 260, top: 10 }],
  ['inside the right edge', 1000, 300, { left: 662, top: 261 }],
])('the picker opens %s', (_name, x, y, place) => {
  const button = document.createElement('button');
  button.getBoundingClientRect = () => new DOMRect(x - 18, y - 18, 36, 36);
  expect([innerWidth, innerHeight]).toEqual([1024, 768]);
  expect(findPickerPlace(button, true)).toEqual(place);
});
