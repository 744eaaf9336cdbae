import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createUserFiles, type UserFiles } from './user-files';

let outside: string;
let root: string;
let files: UserFiles;

beforeAll(async () => {
  outside = await mkdtemp(path.join(os.tmpdir(), 'user-files-'));
  root = path.join(outside, 'data');
  await mkdir(root);
  // A neighbour whose name begins like ours.
  await mkdir(path.join(outside, 'data-2'));
  await writeFile(path.join(outside, 'secret'), 'secret');
  await symlink(outside, path.join(root, 'way-out'));
  await symlink(path.join(outside, 'not-there-yet'), path.join(root, 'dangling'));
  files = createUserFiles(root);
});

afterAll(() => rm(outside, { recursive: true }));

test('what a page writes it can read, list and delete', async () => {
  const name = path.join('attachments', 'ab', 'abcd');
  await files.write(name, new Uint8Array([1, 2, 3]));
  expect([...(await files.read(path.join(root, name)))]).toEqual([1, 2, 3]);
  expect(await files.list('attachments/ab')).toEqual(['abcd']);
  await files.remove(name);
  await files.remove(name);
  expect(await files.list('attachments/ab')).toEqual([]);
  expect(await files.list('never-made')).toEqual([]);
});

test('what the disk takes only in part leaves nothing there', async () => {
  async function* breakOff() {
    yield new Uint8Array(10);
    throw new Error('no space left');
  }
  await expect(files.write('half', breakOff() as never)).rejects.toThrow('no space left');
  await expect(files.read('half')).rejects.toThrow('no such file');
});

test.each([
  '../secret',
  'a/../../secret',
  '../data-2/file',
  '/etc/hostname',
  'way-out/secret',
  'way-out/new-file',
  'dangling',
])('%s is out of reach', async name => {
  const before = await readdir(outside, { recursive: true });
  await expect(files.read(name)).rejects.toThrow();
  await expect(files.write(name, new Uint8Array([1]))).rejects.toThrow();
  await expect(files.remove(name)).rejects.toThrow();
  expect(await readdir(outside, { recursive: true })).toEqual(before);
  expect(await readFile(path.join(outside, 'secret'), 'utf8')).toBe('secret');
});
