import { expect, test } from 'vitest';
import { readJson } from './read-json';

test.each([
  ['values', `[${'{},'.repeat(2e6)}0]`],
  ['records within records', '{"a":'.repeat(2e6)],
])('a reply of millions of %s keeps nobody waiting', (_, text) => {
  const start = performance.now();
  expect(() => readJson(text)).toThrow('too many values');
  expect(performance.now() - start).toBeLessThan(500);
});
