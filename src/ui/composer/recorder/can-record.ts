/** Whether the user lets us use the microphone. Asks if not: whoever allows it begins anew. */
import { settings } from '../../../data/settings';
import { toggleMediaPermissions } from '../../../messaging/actions/program-settings';
import { askToConfirm } from '../../../state/confirmation';
import { MivraButtonColor } from '../../../state/look';

export function canRecord(): boolean {
  const isAllowed = settings.mediaPermissions.get();
  if (!isAllowed) {
    askToConfirm({
      title: i18n('audioPermissionNeededTitle'),
      message: i18n('audioPermissionNeeded'),
      iconShow: true,
      mivraIcon: 'recordMicrophone',
      iconSize: 30,
      okText: i18n('allow'),
      okTheme: MivraButtonColor.Primary,
      onClickOk: toggleMediaPermissions,
      cancelText: i18n('deny'),
    });
  }
  return isAllowed;
}
