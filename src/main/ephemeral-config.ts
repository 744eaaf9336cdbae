/** Settings of the main process that may be lost. */
import path from 'node:path';
import { start } from './base-config';
import { userDataPath } from './user-config';

export const ephemeralConfig = start('ephemeral', path.join(userDataPath, 'ephemeral.json'), {
  allowMalformedOnStartup: true,
});
