/** Deletes what the account keeps on this device. A file that is not there counts as deleted. */
import { eraseAttachments } from './attachments-channel';
import type { ConfigStore } from './base-config';
import { removeDB } from './database/database-file';
import { ephemeralConfig } from './ephemeral-config';
import { userConfig, userDataPath } from './user-config';

export function eraseConfiguration(): void {
  remove(userConfig);
  remove(ephemeralConfig);
}

/** The database must be closed. */
export function eraseUserData(): void {
  removeDB(userDataPath);
  eraseAttachments(userDataPath);
  eraseConfiguration();
}

function remove(store: ConfigStore): void {
  try {
    store.remove();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      throw error;
    }
  }
}
