/** What the user sets for one conversation. */
import type { ConversationNotificationSetting } from '../../data/conversation-record';
import { getNumberOfPinnedConversations } from '../../state/conversation-list';
import { ToastUtils } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import { changedConversations } from '../conversations/conversation';
import { updateExpireTimer } from '../conversations/expire-timer';

const getConversation = (id: string) => getConversationController().get(id);

const maxNumberOfPinnedConversations = 5;

export async function togglePinByConvoId(conversationId: string): Promise<void> {
  const conversation = getConversation(conversationId);
  changedConversations.flush();
  const state = globalThis.inboxStore?.getState();
  const pinnedCount = state ? getNumberOfPinnedConversations(state) : 0;
  if (conversation?.isPinned() || pinnedCount < maxNumberOfPinnedConversations) {
    await conversation?.setIsPinned(!conversation.isPinned());
    return;
  }
  ToastUtils.pushToastWarning(
    'pinConversationLimitToast',
    i18n('pinConversationLimitTitle'),
    i18n('pinConversationLimitToastDescription', String(maxNumberOfPinnedConversations)),
  );
}

export async function setNotificationForConvoId(
  conversationId: string,
  setting: ConversationNotificationSetting,
): Promise<void> {
  const conversation = getConversation(conversationId);
  if (conversation && conversation.get('triggerNotificationsFor') !== setting) {
    const changes = { triggerNotificationsFor: setting };
    await conversation.setAndStore(changes, () => conversation.commit());
  }
}

/** With 0 messages stay. */
export async function setDisappearingMessagesByConvoId(
  conversationId: string,
  seconds: number,
): Promise<void> {
  const conversation = getConversation(conversationId);
  if (conversation?.isIncomingRequest() || conversation?.isOutgoingRequest()) {
    ToastUtils.pushMustBeApproved();
    return;
  }
  if (conversation) {
    await updateExpireTimer(conversation, seconds);
  }
}

export async function setNickNameByConvoId(
  conversationId: string,
  nickname: string | undefined,
): Promise<void> {
  await getConversation(conversationId)?.setNickname(nickname);
}

export const clearNickNameByConvoId = (conversationId: string) =>
  setNickNameByConvoId(conversationId, undefined);

export async function markAllReadByConvoId(conversationId: string): Promise<void> {
  // Whatever our clock says: it may have been put back since the messages came.
  await getConversation(conversationId)?.reading.markReadBouncy(Number.POSITIVE_INFINITY);
}
