import { expect, test } from 'vitest';
import { readJson } from './read-json';

// To parse them would take seconds.
test.each([
  ['values', `[${'{},'.repeat(1e6)}0]`],
  ['records within records', `${'{"a":'.repeat(1e6)}0${'}'.repeat(1e6)}`],
])('a reply of a million %s is not even read', (_, text) => {
  expect(() => readJson(text)).toThrow('too many values');
});
