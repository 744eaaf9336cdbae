/** Puts a copy of an attachment where the user wants it. */
import { log } from '../../core/log';
import { allowOnlyOneAtATime } from '../../core/promises';
import type { AttachmentRecord } from '../../data/message-record';
import { saveFile } from '../../shell/page/file-dialogs';
import type { PropsForAttachment } from '../../state/message-props';
import { ToastUtils } from '../../state/toasts';
import { getDecryptedBlob } from '../attachments/decrypted-media';
import { getAbsoluteAttachmentPath } from '../attachments/local-files';
import { getSuggestedFilename } from '../attachments/names';
import { sendDataExtractionNotification } from '../sending/data-extraction';
import { fetchFilesOfMessage } from './trust-sender';

interface AttachmentToSave {
  readonly attachment: AttachmentRecord | PropsForAttachment;
  readonly messageTimestamp: number;
  readonly messageSender: string;
  readonly conversationId: string;
}

/** The sender hears of it, unless the user changes their mind. Many click on a file twice. */
export const saveAttachmentToDisk = (attachment: AttachmentToSave): Promise<void> =>
  allowOnlyOneAtATime('saveAttachmentToDisk', () => save(attachment));

async function save({
  attachment,
  messageTimestamp,
  messageSender,
  conversationId,
}: AttachmentToSave): Promise<void> {
  const { path = '', contentType = '' } = attachment;
  try {
    // An empty file looks like one that does not decrypt.
    const content =
      attachment.size === 0
        ? new Blob()
        : await getDecryptedBlob(getAbsoluteAttachmentPath(path), contentType);
    if (await saveFile(content, getSuggestedFilename(attachment, messageTimestamp))) {
      await sendDataExtractionNotification(conversationId, messageSender, messageTimestamp);
    }
  } catch (error) {
    log.error('An attachment was not saved:', error);
    ToastUtils.pushToastError('saveAttachment', i18n('attachmentSaveFailed'));
  }
}

/** A file that is still missing is fetched instead. */
export async function saveOrFetchAttachment(
  message: {
    readonly messageId: string;
    readonly attachments?: readonly PropsForAttachment[];
    readonly timestamp?: number;
    readonly serverTimestamp?: number;
    readonly sender: string;
    readonly convoId: string;
  },
  index: number,
): Promise<void> {
  const attachment = message.attachments?.[index];
  if (!attachment?.path) {
    await fetchFilesOfMessage(message.messageId);
    return;
  }
  await saveAttachmentToDisk({
    attachment,
    messageTimestamp: message.timestamp || message.serverTimestamp || 0,
    messageSender: message.sender,
    conversationId: message.convoId,
  });
}
