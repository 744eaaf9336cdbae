/** The environment that the program runs in, fixed once, and the settings that ship with it. */
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { getAppRootPath } from './paths';

/** An installed copy comes without its sources. */
const isPackaged = !existsSync(path.join(getAppRootPath(), 'src'));
const environment = isPackaged ? 'production' : process.env.NODE_ENV || 'development';

if (isPackaged) {
  process.env.NODE_APP_INSTANCE = '';
}
process.env.NODE_ENV = environment;
process.env.NODE_CONFIG_DIR = path.join(getAppRootPath(), 'config');
if (environment === 'production') {
  // Only the files of the program may set anything.
  process.env.NODE_CONFIG = '';
  process.env.NODE_CONFIG_STRICT_MODE = isPackaged ? '1' : '0';
  process.env.HOSTNAME = '';
  process.env.ALLOW_CONFIG_MUTATIONS = '';
  process.env.SUPPRESS_NO_CONFIG_WARNING = '';
}

const settings: Readonly<Record<string, unknown>> = {
  ...readSettings('default'),
  ...readSettings(environment),
  ...JSON.parse(process.env.NODE_CONFIG || '{}'),
};

export const config = {
  environment,
  /** Empty for the one account of an installed copy. */
  appInstance: process.env.NODE_APP_INSTANCE ?? '',
  get: (key: string): unknown => settings[key],
};

for (const name of ['NODE_ENV', 'NODE_APP_INSTANCE', 'NODE_CONFIG_DIR', 'NODE_CONFIG']) {
  console.log(`${name} ${process.env[name]}`);
}

function readSettings(name: string): Record<string, unknown> {
  const file = path.join(getAppRootPath(), 'config', `${name}.json`);
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
}
