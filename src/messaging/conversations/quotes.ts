/** The message that a reply quotes. */
import { cutText } from '../../core/cut-text';
import { log } from '../../core/log';
import type {
  AttachmentRecord,
  QuotedAttachmentRecord,
  QuoteRecord,
} from '../../data/message-record';
import { isVoiceMessage } from '../attachments/kinds';
import { getAbsoluteAttachmentPath } from '../attachments/local-files';
import { loadAttachmentData } from '../attachments/stored-files';
import type { MessageModel } from './message';
import { writeQuotedKind } from './quote-kinds';

const MAX_TEXT_LENGTH = 100;

export async function makeQuote(
  conversationId: string,
  message: MessageModel,
): Promise<QuoteRecord | null> {
  const { sent_at: sentAt, body } = message.attributes;
  if (!sentAt) {
    log.warn('tried to make a quote without a sent_at timestamp');
    return null;
  }
  return {
    author: message.getSource() ?? '',
    id: String(sentAt),
    text: writeQuotedKind(message.attributes) ?? (body && cutText(body, MAX_TEXT_LENGTH)),
    attachments: await getQuoteAttachment(message),
    timestamp: sentAt,
    convoId: conversationId,
    direction: message.getDirection(),
  };
}

/** The first file that is here, or else the picture of the first link. */
async function getQuoteAttachment({ attributes }: MessageModel): Promise<QuotedAttachmentRecord[]> {
  const { attachments = [], preview = [] } = attributes;
  if (attachments.length > 0) {
    const file = attachments.find(
      ({ contentType, pending, error }) => contentType && !pending && !error,
    );
    return file
      ? [
          {
            contentType: file.contentType,
            // A quote has no flags: it is by the missing name that others know a voice message.
            fileName: isVoiceMessage(file) ? null : file.fileName || null,
            thumbnail: file.thumbnail ? await toQuoteThumbnail(file.thumbnail) : null,
          },
        ]
      : [];
  }
  const image = preview.find(link => link.image)?.image;
  return image
    ? [{ contentType: image.contentType, fileName: null, thumbnail: await toQuoteThumbnail(image) }]
    : [];
}

/** The file stays with the quoted message. One that is lost must not keep the user from replying. */
async function toQuoteThumbnail(picture: AttachmentRecord): Promise<AttachmentRecord | null> {
  try {
    await loadAttachmentData(picture);
  } catch (error) {
    log.warn('The thumbnail of a quoted message cannot be read:', error);
    return null;
  }
  return { ...picture, copied: true, objectUrl: getAbsoluteAttachmentPath(picture.path ?? '') };
}
