/** Blocking contacts and secret groups. Rooms cannot be blocked. */
import { PubKey } from '../../core/pubkey';
import { getGivenName } from '../../state/conversation-props';
import { ToastUtils } from '../../state/toasts';
import { forceSyncConfigurationNowIfNeeded } from '../account/configuration-sync';
import { CallManager } from '../calls/call-manager';
import { BlockedNumberController } from '../conversations/blocked-contacts';
import { getConversationController } from '../conversations/controller';

/** In a list that moves, the user may have met somebody else. */
function nameOf(id: string): string {
  const conversation = getConversationController().get(id);
  return getGivenName(conversation?.getConversationModelProps()) || PubKey.shorten(id);
}

export async function blockConvoById(conversationId: string): Promise<void> {
  const conversation = getConversationController().get(conversationId);
  if (!conversation || conversation.isPublic()) {
    return;
  }
  await (conversation.isPrivate()
    ? BlockedNumberController.block(conversationId)
    : BlockedNumberController.blockGroup(conversationId));
  conversation.triggerUIRefresh();
  // Else what our other devices tell next would undo it.
  forceSyncConfigurationNowIfNeeded();
  ToastUtils.pushToastSuccess('blocked', i18n('blocked'), nameOf(conversationId));
  // They would go on hearing us, and we would not learn that they hung up.
  await CallManager.endAnyCallWith(conversationId);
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
  conversation?.triggerUIRefresh();
  forceSyncConfigurationNowIfNeeded();
  ToastUtils.pushToastSuccess('unblocked', i18n('unblocked'), nameOf(conversationId));
}

/** Of the list of blocked contacts. */
export async function unblockSeveral(ids: readonly string[]): Promise<void> {
  await BlockedNumberController.unblockAll(ids);
  forceSyncConfigurationNowIfNeeded();
  ToastUtils.pushToastSuccess('unblocked', i18n('unblocked'));
}
