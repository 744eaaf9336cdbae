/*
 * Captures the console, prints before and after the log is attached, and expects one sequence of
 * lines with their arguments joined to text.
 */
import { expect, test, vi } from 'vitest';
import { captureConsole, writeConsoleTo } from './captured-console';

test('what is printed before there is a log reaches it, in order', () => {
  const original = { ...console };
  captureConsole();
  console.log('first', 1);
  console.warn('second');
  const writeLine = vi.fn();
  writeConsoleTo(writeLine);
  console.error('third');
  Object.assign(console, original);
  expect(writeLine.mock.calls).toEqual([
    ['info', 'first 1'],
    ['warn', 'second'],
    ['error', 'third'],
  ]);
});
