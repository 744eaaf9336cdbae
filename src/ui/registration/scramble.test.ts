import { expect, test, vi } from 'vitest';
import { scramble } from './scramble';

test('a text turns into a longer one through hex digits, within 79 frames', () => {
  const frames: (() => void)[] = [];
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => frames.push(frame));
  const shown: string[] = [];
  scramble('xy', 'xyz', text => shown.push(text));
  for (const frame of frames) {
    frame();
  }
  expect(shown.length).toBeLessThan(80);
  expect(shown.at(-1)).toBe('xyz');
  for (const text of shown) {
    expect(text).toMatch(/^[x0-9a-f][y0-9a-f][z0-9a-f]?$/);
  }
});
