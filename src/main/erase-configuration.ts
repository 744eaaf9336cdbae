/** Deletes both files of settings. One that is not there counts as deleted. */
import type { ConfigStore } from './base-config';
import { ephemeralConfig } from './ephemeral-config';
import { userConfig } from './user-config';

export function eraseConfiguration(): void {
  remove(userConfig);
  remove(ephemeralConfig);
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
