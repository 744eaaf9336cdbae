import { render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, test, vi } from 'vitest';
import { useScrollWheel } from './use-scroll-wheel';

const glide = { by: vi.fn(), end: vi.fn() };

function Messages() {
  const container = useRef<HTMLDivElement>(null);
  useScrollWheel(container, glide);
  return <div ref={container}>Ahoy</div>;
}

test.each([
  ['a notch', { wheelDeltaY: -120 }, true],
  ['several at once', { wheelDeltaY: -360 }, true],
  ['a finger on a touchpad', { wheelDeltaY: -25 }, false],
  ['a notch to the side', { wheelDeltaY: 0 }, false],
  ['a notch that zooms', { wheelDeltaY: -120, ctrlKey: true }, false],
])('%s: %o scrolls the page itself: %s', (_, input, isOurs) => {
  glide.by.mockClear();
  render(<Messages />);
  const event = new Event('wheel', { cancelable: true });
  screen
    .getByText('Ahoy')
    .dispatchEvent(Object.assign(event, { deltaMode: 0, deltaY: 100, ...input }));
  expect(event.defaultPrevented).toBe(isOurs);
  expect(glide.by.mock.calls).toEqual(isOurs ? [[100]] : []);
});
