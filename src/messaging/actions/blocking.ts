/** Blocking contacts and secret groups. Rooms cannot be blocked. */
import { log } from '../../core/log';
import { ToastUtils } from '../../state/toasts';
import { BlockedNumberController } from '../conversations/blocked-contacts';
import { getConversationController } from '../conversations/controller';
import { conversationsSurroundings } from '../conversations/surroundings';

export async function blockConvoById(conversationId: string): Promise<void> {
  const conversation = getConversationController().get(conversationId);
  if (!conversation || conversation.isPublic()) {
    return;
  }
  await (conversation.isPrivate()
    ? BlockedNumberController.block(conversationId)
    : BlockedNumberController.blockGroup(conversationId));
  await conversation.commit();
  tellOurDevices();
  ToastUtils.pushToastSuccess('blocked', i18n('blocked'));
}

/** Takes ids without a conversation, too: the list of blocked contacts has some. */
export async function unblockConvoById(conversationId: string): Promise<void> {
  const conversation = getConversationController().get(conversationId);
  if (conversation?.isPublic()) {
    return;
  }
  await (conversation && !conversation.isPrivate()
    ? BlockedNumberController.unblockGroup(conversationId)
    : BlockedNumberController.unblock(conversationId));
  await conversation?.commit();
  tellOurDevices();
  ToastUtils.pushToastSuccess('unblocked', i18n('unblocked'));
}

/** Else what they tell next would undo it. */
function tellOurDevices(): void {
  conversationsSurroundings
    .get()
    .forceSyncConfigurationNowIfNeeded()
    .catch(error => log.error('Our other devices do not hear of a block:', error));
}
