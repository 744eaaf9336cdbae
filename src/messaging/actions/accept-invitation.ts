/** Somebody invited us to a social group. */
import { escapeHtml } from '../../core/escape-html';
import { log } from '../../core/log';
import { openGroupV2CompleteURLRegex } from '../../core/room-id';
import { askToConfirm } from '../../state/confirmation';
import { MivraButtonColor } from '../../state/look';
import { joinOpenGroupV2WithUIEvents } from '../rooms/join-room';

export function acceptOpenGroupInvitation(completeUrl: string, roomName: string): void {
  if (!openGroupV2CompleteURLRegex.test(completeUrl)) {
    log.warn('Invalid opengroup url:', completeUrl);
    return;
  }
  const name = roomName || i18n('unknown');
  askToConfirm({
    title: i18n('joinSocialGroupAfterInvitationConfirmationTitle', name),
    message: i18n('joinSocialGroupAfterInvitationConfirmationDesc', escapeHtml(name)),
    okText: 'Yes',
    okTheme: MivraButtonColor.Primary,
    cancelText: 'No',
    iconShow: true,
    mivraIcon: 'peopleGrp',
    onClickOk: () => joinOpenGroupV2WithUIEvents(completeUrl),
  });
}
