/** Puts a copy of an attachment where the user wants it. The sender hears of it. */

import { saveFile } from '../../shell/page/save-file';
import type { PropsForAttachment } from '../../state/message-props';
import { getDecryptedBlob } from '../attachments/decrypted-media';
import { getSuggestedFilename } from '../attachments/names';
import { sendDataExtractionNotification } from '../sending/data-extraction';

export async function saveAttachmentToDisk({
  attachment,
  messageTimestamp,
  messageSender,
  conversationId,
}: {
  readonly attachment: PropsForAttachment;
  readonly messageTimestamp: number;
  readonly messageSender: string;
  readonly conversationId: string;
}): Promise<void> {
  const content = await getDecryptedBlob(attachment.url, attachment.contentType ?? '');
  if (await saveFile(content, getSuggestedFilename(attachment, messageTimestamp))) {
    await sendDataExtractionNotification(conversationId, messageSender, messageTimestamp);
  }
}
