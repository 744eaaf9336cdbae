/** The folder of this account's data, and the settings that the main process keeps there for good. */
import { accessSync, constants, mkdirSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type ConfigStore, start } from './base-config';
import { config } from './config';
import { MendableError } from './mendable-error';
import { getAppDataPath } from './paths';
import { plainConsole } from './plain-console';

const profile =
  config.environment === 'production' && !config.appInstance
    ? undefined
    : [config.environment, config.appInstance].filter(Boolean).join('-');

export const userDataPath = path.join(getAppDataPath(), profile ? `mivra-${profile}` : 'Mivra');
try {
  mkdirSync(userDataPath, { recursive: true, mode: 0o700 });
  accessSync(userDataPath, constants.R_OK | constants.W_OK | constants.X_OK);
} catch (error) {
  throw new MendableError('folderNotAccessible', [userDataPath], error);
}

/** Their paths may tell who the user is, and the name of the account. */
export const userFolders: readonly string[] = [userDataPath, os.homedir()];

plainConsole.log(`The log: ${path.join(userDataPath, 'logs', 'log.log')}`);

/** Holds the database key: a file that cannot be read must stop the start rather than be replaced. */
export const userConfig = readUserConfig(path.join(userDataPath, 'config.json'));

function readUserConfig(file: string): ConfigStore {
  try {
    return start('user', file);
  } catch (error) {
    throw new MendableError('settingsNotReadable', [file], error);
  }
}
