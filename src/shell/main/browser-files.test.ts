import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { forgetWindowPlaces } from './browser-files';

test('the browser forgets where its windows were, and nothing else', async () => {
  const profile = await mkdtemp(path.join(os.tmpdir(), 'mivra-profile-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  const file = path.join(profile, 'Default', 'Preferences');
  await mkdir(path.dirname(file));
  const places = { mivra: { 'localhost_/window/1': { left: 10 } } };
  await writeFile(file, JSON.stringify({ browser: { app_window_placement: places, zoom: 1 } }));
  await forgetWindowPlaces(profile);
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({ browser: { zoom: 1 } });
});
