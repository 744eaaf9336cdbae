/** The choices that the main process keeps for the windows. */
import type { Shell } from '../shell/main/shell';
import { ephemeralConfig } from './ephemeral-config';
import { userConfig } from './user-config';

export function answerSettingsMessages(shell: Shell): void {
  shell.onSend('noteTheme', (_window, theme) => ephemeralConfig.set('theme', theme));
  shell.onSyncRequest('getMediaPermissions', () => isSet('mediaPermissions'));
  shell.onRequest('setMediaPermissions', async (_window, allowed) => {
    userConfig.set('mediaPermissions', allowed);
    await applyMediaPermissions(shell);
  });
  shell.onSyncRequest('getCallMediaPermissions', () => isSet('callMediaPermissions'));
  shell.onRequest('setCallMediaPermissions', (_window, allowed) =>
    userConfig.set('callMediaPermissions', allowed),
  );
  shell.onSyncRequest('getAutoUpdateEnabled', () => userConfig.get('autoUpdate') !== false);
  shell.onRequest('setAutoUpdateEnabled', (_window, enabled) =>
    userConfig.set('autoUpdate', enabled),
  );
  shell.onRequest('getStartInTray', startsInTray);
  shell.onRequest('getOpengroupPruning', () => isSet('opengroupPruning'));
  shell.onRequest('setOpengroupPruning', (_window, value) =>
    userConfig.set('opengroupPruning', value),
  );
}

/** The program then starts hidden, and its close button hides it. */
export function startsInTray(): boolean {
  return isSet('startInTray');
}

export async function applyMediaPermissions(shell: Shell): Promise<void> {
  const allowed = isSet('mediaPermissions');
  await shell.setPermissions({ camera: allowed, microphone: allowed });
}

function isSet(key: string): boolean {
  return userConfig.get(key) === true;
}
