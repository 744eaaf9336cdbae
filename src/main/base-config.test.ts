/*
 * Checks the settings store on real files, in a new temporary folder for each test. A second start
 * on the same path stands for the next run of the program, as it reads the disk and shares no
 * memory with the first store.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { start } from './base-config';

let folder: string;
let file: string;

beforeEach(() => {
  folder = mkdtempSync(path.join(os.tmpdir(), 'mivra-config-'));
  file = path.join(folder, 'config.json');
});
afterEach(() => rmSync(folder, { recursive: true }));

test('keeps values across starts, in their order, readable by the user alone', () => {
  writeFileSync(file, '{"b": 1, "a": 2}', { mode: 0o644 });
  const store = start('user', file);
  store.set('c', { nested: [true] });
  store.set('b', 3);
  // Setting b again keeps its first place in the Map, while the new c goes to the end.
  expect(readFileSync(file, 'utf8')).toBe(
    '{\n  "b": 3,\n  "a": 2,\n  "c": {\n    "nested": [\n      true\n    ]\n  }\n}',
  );
  // The file began as 0o644; the rename puts a new file with mode 0o600 in its place.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(start('user', file).get('c')).toEqual({ nested: [true] });
});

test('a write that fails leaves the old file whole', () => {
  const store = start('user', file);
  store.set('key', 'secret');
  const circular: { self?: unknown } = {};
  circular.self = circular;
  expect(() => store.set('other', circular)).toThrow();
  expect(start('user', file).get('key')).toBe('secret');
});

test.each([
  ['missing', undefined, false],
  ['null', 'null', false],
  ['malformed but tolerated', '{"a":', true],
])('a file that is %s reads as empty', (_case, content, allowMalformedOnStartup) => {
  if (content !== undefined) {
    writeFileSync(file, content);
  }
  expect(start('ephemeral', file, { allowMalformedOnStartup }).get('a')).toBeUndefined();
});

test('a malformed file that matters stops the start, and its content stays out of the error', () => {
  writeFileSync(file, '{"key":secret}');
  // An Error as the expectation compares the whole message, so a quoted piece of the content would
  // fail the test.
  expect(() => start('user', file)).toThrow(
    new Error(`Cannot read the settings in ${file}: they are no JSON`),
  );
});

test('a removed store goes on empty; removing a missing file fails and keeps the values', () => {
  const store = start('user', file);
  store.set('a', 1);
  store.remove();
  expect(store.get('a')).toBeUndefined();
  store.set('b', 2);
  rmSync(file);
  // unlinkSync throws before the values are replaced, which is why b is still there.
  expect(() => store.remove()).toThrow('ENOENT');
  expect(store.get('b')).toBe(2);
});
