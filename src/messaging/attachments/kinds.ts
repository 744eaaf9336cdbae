/** What kind of file an attachment is. */
import { OstrelService } from '../../core/schema';
import type { AttachmentRecord, MessageAttributes } from '../../data/message-record';

const { VOICE_MESSAGE } = OstrelService.AttachmentPointer.Flags;

/** Records that older versions stored may hold null. */
type ContentType = string | null | undefined;

export const IMAGE_GIF = 'image/gif';
export const IMAGE_JPEG = 'image/jpeg';
export const IMAGE_PNG = 'image/png';
/** Of avatars and pictures of rooms, whose type nobody tells. */
export const IMAGE_UNKNOWN = 'image/unknown';
/** Of voice messages. */
export const AUDIO_MP3 = 'audio/mp3';

const IMAGES_SHOWN = new Set<ContentType>([
  'image/bmp',
  IMAGE_GIF,
  IMAGE_JPEG,
  'image/webp',
  'image/x-xbitmap',
  'image/vnd.microsoft.icon',
  'image/ico',
  'image/icon',
  'image/x-icon',
  'image/apng',
  IMAGE_PNG,
]);
const VIDEOS_SHOWN = new Set<ContentType>([
  'video/mp4',
  'video/ogg',
  'video/quicktime',
  'video/webm',
]);

/** Whether the browser shows it. Of SVG we know that it could, but not what it holds. */
export const isImageTypeSupported = (contentType: ContentType) => IMAGES_SHOWN.has(contentType);
export const isVideoTypeSupported = (contentType: ContentType) => VIDEOS_SHOWN.has(contentType);

export const isImage = (contentType: ContentType) => Boolean(contentType?.startsWith('image/'));
export const isVideo = (contentType: ContentType) => Boolean(contentType?.startsWith('video/'));
export const isAudio = (contentType: ContentType) =>
  Boolean(contentType?.startsWith('audio/') && !contentType.endsWith('aiff'));

export function hasVoiceMessageFlag({ flags = 0 }: Pick<AttachmentRecord, 'flags'>): boolean {
  return (flags & VOICE_MESSAGE) !== 0;
}

/** An older voice message has no flag, and no file name. */
export function isVoiceMessage(
  attachment: Pick<AttachmentRecord, 'flags' | 'contentType' | 'fileName'>,
): boolean {
  return (
    hasVoiceMessageFlag(attachment) || (isAudio(attachment.contentType) && !attachment.fileName)
  );
}

/** What the gallery files as media, which is more than the screens can show. */
export function isVisualMedia(attachment: AttachmentRecord): boolean {
  const { contentType } = attachment;
  return !isVoiceMessage(attachment) && (isImage(contentType) || isVideo(contentType));
}

export function isFile(attachment: AttachmentRecord): boolean {
  return (
    attachment.contentType !== undefined &&
    !isVisualMedia(attachment) &&
    !isVoiceMessage(attachment)
  );
}

/** Whether each has a picture to show. */
export function areAllAttachmentsVisual(
  attachments: readonly Pick<AttachmentRecord, 'contentType'>[],
): boolean {
  return attachments.every(
    ({ contentType }) => isImageTypeSupported(contentType) || isVideoTypeSupported(contentType),
  );
}

/** What the gallery finds a message by. */
export function getAttachmentMetadata({
  attachments = [],
}: Pick<MessageAttributes, 'attachments'>): Required<
  Pick<MessageAttributes, 'hasAttachments' | 'hasFileAttachments' | 'hasVisualMediaAttachments'>
> {
  return {
    hasAttachments: attachments.length > 0 ? 1 : 0,
    hasFileAttachments: attachments.some(isFile) ? 1 : 0,
    hasVisualMediaAttachments: attachments.some(isVisualMedia) ? 1 : 0,
  };
}
