/** Begins a recording, after the user has let us use the microphone. */
import { settings } from '../../../data/settings';
import { toggleMediaPermissions } from '../../../messaging/actions/program-settings';
import { askToConfirm, closeConfirmation } from '../../../state/confirmation';
import { MivraButtonColor } from '../../../state/look';

export function withMicrophone(record: () => void): void {
  if (settings.mediaPermissions.get()) {
    record();
    return;
  }
  askToConfirm({
    title: i18n('audioPermissionNeededTitle'),
    message: i18n('audioPermissionNeeded'),
    iconShow: true,
    mivraIcon: 'recordMicrophone',
    okText: i18n('allow'),
    okTheme: MivraButtonColor.Primary,
    async onClickOk() {
      await toggleMediaPermissions();
      // First, or the recorder would not get the focus.
      closeConfirmation();
      record();
    },
    cancelText: i18n('deny'),
  });
}
