/** Starting a call. */
import { settings } from '../../data/settings';
import { ToastUtils } from '../../state/toasts';
import { CallManager } from '../calls/call-manager';
import { getConversationController } from '../conversations/controller';

/** `canCall` tells that no other call rings or runs. */
export async function callRecipient(contactId: string, canCall: boolean): Promise<void> {
  if (!canCall) {
    ToastUtils.pushUnableToCall();
    return;
  }
  if (!settings.callMediaPermissions.get()) {
    ToastUtils.pushVideoCallPermissionNeeded();
    return;
  }
  const contact = getConversationController().get(contactId);
  if (contact?.isBlocked()) {
    // The list of calls may still offer it. We would never hear the answer.
    ToastUtils.pushUnblockToSend();
    return;
  }
  if (contact?.isPrivate() && !contact.isMe()) {
    await CallManager.USER_callRecipient(contactId);
  }
}
