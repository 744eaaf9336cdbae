/** Starting a call. */
import { getCallMediaPermissions } from '../../data/settings';
import { ToastUtils } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import { actionsSurroundings } from './surroundings';

/** `canCall` tells that no other call rings or runs. */
export async function callRecipient(contactId: string, canCall: boolean): Promise<void> {
  if (!canCall) {
    ToastUtils.pushUnableToCall();
    return;
  }
  if (!getCallMediaPermissions()) {
    ToastUtils.pushVideoCallPermissionNeeded();
    return;
  }
  const contact = getConversationController().get(contactId);
  if (contact?.isPrivate() && !contact.isMe()) {
    await actionsSurroundings.get().callRecipient(contactId);
  }
}
