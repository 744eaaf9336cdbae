/*
 * Checks which data folder and which window title follow from the environment and the instance.
 * Each row sets both, loads the modules afresh and compares: development with bob gives the folder
 * `mivra-development-bob`, while plain production gets `Mivra` without a suffix.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { titleOf } from '../shell/page/window-info';

const folder = mkdtempSync(path.join(os.tmpdir(), 'mivra-user-'));
afterEach(() => vi.unstubAllEnvs());
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ['production', '', 'Mivra', 'Mivra'],
  ['production', 'bob', 'mivra-production-bob', 'Mivra - bob'],
  ['development', '', 'mivra-development', 'Mivra - development'],
  ['development', 'bob', 'mivra-development-bob', 'Mivra - development - bob'],
])('in %s the instance "%s" has the folder %s and the title "%s"', async (...row) => {
  const [environment, instance, name, title] = row;
  vi.stubEnv('NODE_ENV', environment);
  vi.stubEnv('NODE_APP_INSTANCE', instance);
  // `user-config` creates its folder as it loads, so these must lead into the temporary one before
  // the import.
  for (const variable of ['XDG_CONFIG_HOME', 'APPDATA', 'HOME']) {
    vi.stubEnv(variable, folder);
  }
  // They read the environment as they load.
  vi.resetModules();
  const { config } = await import('./config');
  const { userDataPath } = await import('./user-config');
  expect(path.basename(userDataPath)).toBe(name);
  expect(titleOf('Mivra', config.environment, config.appInstance)).toBe(title);
});
