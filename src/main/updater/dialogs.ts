/** What the updater asks and tells the user. */
import { setupi18n } from '../../core/i18n';
import type { Shell } from '../../shell/main/shell';
import type { Locale } from '../locale';

export interface UpdateDialogs {
  /**
   * A false from this one or the next makes the updater put off its offers until the program ends.
   */
  showDownloadUpdateDialog(): Promise<boolean>;
  showUpdateDialog(): Promise<boolean>;
  showCannotUpdateDialog(): Promise<void>;
}

/** `website` is where the user finds new versions. */
export function createUpdateDialogs(
  showMessageBox: Shell['showMessageBox'],
  { name, messages }: Locale,
  website: string,
): UpdateDialogs {
  const i18n = setupi18n(name, messages);

  /** Whoever closes the window wants to go on as before: only the button itself is a consent. */
  async function ask(texts: {
    readonly message: string;
    readonly detail: string;
    readonly consent: string;
  }): Promise<boolean> {
    // `consent` becomes the label of a button, the rest goes into the box as it is.
    const { consent, ...others } = texts;
    // The answer is the index of a button, so their order matters: 0 is the consent, 1 is "later".
    // The cancel button is 1 too, so closing the box gives 1 and with it false.
    const choice = await showMessageBox({
      kind: 'info',
      title: i18n('autoUpdateNewVersionTitle'),
      ...others,
      buttons: [consent, i18n('autoUpdateLaterButtonLabel')],
      defaultButton: 1,
      cancelButton: 1,
    });
    return choice === 0;
  }

  return {
    showDownloadUpdateDialog: () =>
      ask({
        message: i18n('autoUpdateNewVersionMessage'),
        detail: i18n('autoUpdateDownloadInstructions'),
        consent: i18n('autoUpdateDownloadButtonLabel'),
      }),
    showUpdateDialog: () =>
      ask({
        message: i18n('autoUpdateDownloadedMessage'),
        detail: i18n('autoUpdateNewVersionInstructions'),
        consent: i18n('autoUpdateRestartButtonLabel'),
      }),
    // With a single button there is nothing to decide, so its index is dropped. The text names
    // `website`, where the user can fetch the version by hand.
    async showCannotUpdateDialog() {
      await showMessageBox({
        kind: 'error',
        title: i18n('cannotUpdate'),
        message: i18n('cannotUpdateDetail', [website]),
        buttons: [i18n('ok')],
      });
    },
  };
}
