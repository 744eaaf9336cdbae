/** Sends what the user wrote, wherever in the window that was. */
import { log } from '../../core/log';
import { getCurrentRecoveryPhrase } from '../../data/item-store';
import { getSelectedConversationKey, quoteMessage } from '../../state/conversations';
import { MivraButtonColor } from '../../state/look';
import { getConversationController } from '../conversations/controller';
import type { OutgoingMessageParams } from '../conversations/outgoing-params';
import { askToConfirm } from './confirmation';

/**
 * Asks first when the text gives the account away. The message goes to the given conversation, whichever is open by
 * then; `onSending` is called once it is on its way to the screen.
 */
export function sendMessage(
  conversationKey: string,
  message: OutgoingMessageParams,
  onSending: () => void,
): void {
  const conversation = getConversationController().get(conversationKey);
  if (!conversation) {
    return;
  }
  function send() {
    conversation
      ?.sendMessage(message)
      .catch(error => log.error('A message could not be sent:', error));
    onSending();
  }
  if (holdsRecoveryPhrase(message.body)) {
    askToConfirm({
      title: 'Warning',
      message:
        'This is your recovery phrase. if you send it to someone they will have full access to your account.',
      okText: i18n('send'),
      okTheme: MivraButtonColor.Danger,
      iconShow: true,
      mivraIcon: 'warningCircle',
      iconSize: 30,
      onClickOk: send,
    });
  } else {
    send();
  }
  const state = globalThis.inboxStore?.getState();
  if (state && getSelectedConversationKey(state) === conversationKey) {
    globalThis.inboxStore?.dispatch(quoteMessage());
  }
}

function holdsRecoveryPhrase(text: string): boolean {
  const phrase = withoutBlanks(getCurrentRecoveryPhrase() ?? '');
  return phrase !== '' && withoutBlanks(text).includes(phrase);
}

const withoutBlanks = (text: string): string => text.replace(/\s/g, '');
