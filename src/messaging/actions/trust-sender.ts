/** Files of a contact are fetched once the user trusts them. */
import { escapeHtml } from '../../core/escape-html';
import { log } from '../../core/log';
import { askToConfirm } from '../../state/confirmation';
import { MivraButtonColor } from '../../state/look';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { getLastMessagesByConversation, getMessageById } from '../conversations/load-messages';
import type { MessageModel } from '../conversations/message';
import { queueAttachmentDownloads } from '../receiving/attachment-downloads';

/** Older files are fetched when the user clicks on them. */
const NEWEST_MESSAGES = 100;

/** Asks first, unless the contact is trusted by now. */
export async function fetchFilesOfMessage(messageId: string): Promise<void> {
  const message = await getMessageById(messageId);
  if (message?.isTrustedForAttachmentDownload()) {
    await queueAttachmentDownloads(message, { isAwaited: true });
    return;
  }
  const sender = getConversationController().get(message?.getSource() ?? '');
  if (!message || !sender) {
    log.warn('message not found ClickToTrustSender');
    return;
  }
  const name = sender.getContactProfileNameOrShortenedPubKey();
  askToConfirm({
    title: i18n('trustThisContactDialogTitle', name),
    message: i18n('trustThisContactDialogDescription', escapeHtml(name)),
    okText: i18n('autoUpdateDownloadButtonLabel'),
    okTheme: MivraButtonColor.Primary,
    iconShow: true,
    mivraIcon: 'trustDownloadMedia',
    onClickOk: () => trustSender(sender, message),
  });
}

async function trustSender(sender: ConversationModel, message: MessageModel): Promise<void> {
  sender.set({ isTrustedForAttachmentDownload: true });
  await sender.commit();
  const newest = await getLastMessagesByConversation(
    message.get('conversationId'),
    NEWEST_MESSAGES,
  );
  const others = newest.filter(({ id }) => id !== message.id).filter(it => it.isIncoming());
  for (const outcome of await Promise.allSettled([
    queueAttachmentDownloads(message, { isAwaited: true }),
    ...others.map(it => queueAttachmentDownloads(it)),
  ])) {
    if (outcome.status === 'rejected') {
      log.error('The files of a message are not on their way:', outcome.reason);
    }
  }
}
