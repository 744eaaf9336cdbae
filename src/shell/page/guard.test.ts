import { expect, test } from 'vitest';
import { isBrowserKey } from './guard';

const NO_MODIFIERS = { ctrlKey: false, metaKey: false, shiftKey: false };

test.each([
  ['w', { ctrlKey: true }, true],
  // On a Russian keyboard.
  ['ц', { ctrlKey: true }, true],
  ['F4', { ctrlKey: true }, true],
  ['Escape', { shiftKey: true }, true],
  ['F7', {}, true],
  ['w', {}, false],
  ['Escape', {}, false],
])('the key %s with %j is kept from the browser: %s', (key, modifiers, expected) => {
  const event = { key, code: 'KeyW', ...NO_MODIFIERS, ...modifiers } as KeyboardEvent;
  expect(isBrowserKey(event)).toBe(expected);
});
