/** Deletes our account: from this device alone, or from the nodes too. */
import { escapeHtml } from '../../core/escape-html';
import { log } from '../../core/log';
import { Data } from '../../data/data';
import { forceNetworkDeletion } from '../../network/network-deletion';
import { send } from '../../shell/page/connection';
import { deleteAllLogs } from '../../shell/page/logs';
import { askToConfirm } from '../../state/confirmation';
import { MivraButtonColor } from '../../state/look';
import { updateDeleteAccountModal } from '../../state/modals';
import { forceSyncConfigurationNowIfNeeded } from '../account/configuration-sync';
import { keepOpenFor } from '../conversations/being-stored';

type Step = readonly [what: string, run: () => Promise<unknown>];

const STEPS: readonly Step[] = [
  ['the logs', deleteAllLogs],
  ['the rows of the database', Data.removeAll],
  ['the connection to the database', Data.close],
  ['the database', Data.removeDB],
  ['the settings and attachments', Data.removeOtherData],
];

/**
 * Deletes what it can at once, and has the program start anew. The main process then deletes the whole folder, with what
 * the browser wrote of us: that is possible only after the browser has ended.
 */
async function deleteDbLocally(): Promise<void> {
  await tryEach(await tryEach(STEPS));
  send('resetDatabase');
}

/** None keeps the next from its work. Gives those that failed. */
async function tryEach(steps: readonly Step[]): Promise<Step[]> {
  const failed: Step[] = [];
  for (const step of steps) {
    const [what, run] = step;
    try {
      await run();
    } catch (error) {
      log.warn(`Deleting the account: ${what} could not be removed:`, error);
      failed.push(step);
    }
  }
  return failed;
}

/** Our other devices first hear of what only this one knows. */
export const sendConfigMessageAndDeleteEverything = () => carryOut(deleteFromDevice);

/** Deletes nothing here while a node still has something, unless the user wants that, or is no longer there to be asked. */
export const deleteEverythingAndNetworkData = () => carryOut(deleteEverywhere);

/** Whoever closes the window meanwhile trusts that all goes. */
function carryOut(deletion: () => Promise<void>): Promise<void> {
  send('eraseAtEnd', true);
  return keepOpenFor(deletion());
}

async function deleteFromDevice(): Promise<void> {
  log.warn('Deleting everything on device but keeping network data');
  await forceSyncConfigurationNowIfNeeded(true);
  await deleteDbLocally();
}

async function deleteEverywhere(): Promise<void> {
  log.warn('Deleting everything including network data');
  const refusing = await forceNetworkDeletion().catch(error => {
    log.warn('The nodes could not be asked to delete our messages:', error);
    return null;
  });
  if (refusing?.length === 0) {
    await deleteDbLocally();
    return;
  }
  send('eraseAtEnd', false);
  globalThis.inboxStore?.dispatch(updateDeleteAccountModal(null));
  askToConfirm({
    title: i18n('dialogClearAllDataDeletionFailedTitle'),
    ...(refusing
      ? {
          message: i18n(
            'dialogClearAllDataDeletionFailedMultiple',
            escapeHtml(refusing.join(', ')),
          ),
          messageSub: i18n('dialogClearAllDataDeletionFailedTitleQuestion'),
        }
      : { message: i18n('dialogClearAllDataDeletionFailedDesc') }),
    okText: i18n('deviceOnly'),
    okTheme: MivraButtonColor.Danger,
    onClickOk: () => carryOut(deleteDbLocally),
  });
}
