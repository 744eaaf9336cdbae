/** What was shared in a conversation, for its gallery: the newest first. */
import { CONVERSATION } from '../../core/constants';
import { channels } from '../../data/channel';
import type { AttachmentRecord, MessageAttributes } from '../../data/message-record';
import type { MediaItem } from '../../state/conversations';
import { isAudio, isFile, isVisualMedia } from '../attachments/kinds';
import { getPropsForAttachment } from './describe-message';
import { MessageModel } from './message';

const { DEFAULT_MEDIA_FETCH_COUNT, DEFAULT_DOCUMENTS_FETCH_COUNT } = CONVERSATION;

export interface SharedFiles {
  /** Pictures and videos. */
  readonly media: MediaItem[];
  readonly documents: MediaItem[];
}

export async function getMediaGalleryProps(conversationId: string): Promise<SharedFiles> {
  const [withMedia, withFiles] = await Promise.all([
    channels.getMessagesWithVisualMediaAttachments(conversationId, DEFAULT_MEDIA_FETCH_COUNT),
    channels.getMessagesWithFileAttachments(conversationId, DEFAULT_DOCUMENTS_FETCH_COUNT),
  ]);
  return {
    media: withMedia.flatMap(message => toMediaItems(message, hasPicture)),
    documents: newestFirst([...withFiles, ...withMedia]).flatMap(message =>
      toMediaItems(message, isDocument),
    ),
  };
}

/** Each message once. */
const newestFirst = (messages: readonly MessageAttributes[]): MessageAttributes[] =>
  [...new Map(messages.map(message => [message.id, message])).values()].sort(
    (one, other) => (other.received_at ?? 0) - (one.received_at ?? 0),
  );

const hasPicture = ({ thumbnail, pending, error }: AttachmentRecord) =>
  Boolean(thumbnail && !pending && !error);
/** Of some pictures and films only the name shows, in the chat as well. */
const isDocument = (attachment: AttachmentRecord) =>
  (isFile(attachment) && !isAudio(attachment.contentType)) ||
  (isVisualMedia(attachment) && Boolean(attachment.path && !attachment.thumbnail));

function toMediaItems(
  record: MessageAttributes,
  isWanted: (attachment: AttachmentRecord) => boolean,
): MediaItem[] {
  const { attachments = [], serverTimestamp, sent_at, received_at } = record;
  const messageSender = new MessageModel(record).getSource() ?? '';
  return attachments
    .filter(isWanted)
    .map(getPropsForAttachment)
    .map((attachment, index) => ({
      objectURL: attachment.url,
      thumbnailObjectUrl: attachment.thumbnail?.url,
      contentType: attachment.contentType ?? '',
      index,
      messageTimestamp: serverTimestamp || sent_at || received_at || 0,
      messageSender,
      messageId: record.id,
      attachment,
    }));
}
