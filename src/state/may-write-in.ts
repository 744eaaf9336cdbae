/** Asked before anything leaves for a conversation that the user has on screen. */
import { type ConversationModelProps, canWriteIn } from './conversation-props';
import { ToastUtils } from './toasts';

/** Tells the user why not. */
export function mayWriteIn(conversation: ConversationModelProps): boolean {
  if (canWriteIn(conversation)) {
    return true;
  }
  if (!conversation.isBlocked) {
    ToastUtils.pushYouLeftTheGroup();
  } else if (conversation.isPrivate) {
    ToastUtils.pushUnblockToSend();
  } else {
    ToastUtils.pushUnblockToSendGroup();
  }
  return false;
}
