/** The folder of this account's data, and the settings that the main process keeps there for good. */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { start } from './base-config';
import { config } from './config';
import { getAppDataPath } from './paths';

const profile =
  config.environment === 'production' && !config.appInstance
    ? undefined
    : [config.environment, config.appInstance].filter(Boolean).join('-');

export const userDataPath = path.join(getAppDataPath(), profile ? `mivra-${profile}` : 'Mivra');
mkdirSync(userDataPath, { recursive: true, mode: 0o700 });
console.log(`userData: ${userDataPath}`);

/** Holds the database key: a file that cannot be read must stop the start rather than be replaced. */
export const userConfig = start('user', path.join(userDataPath, 'config.json'));
