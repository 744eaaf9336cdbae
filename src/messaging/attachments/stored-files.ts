/** The files that stored messages and conversations have on this device. */
import { findPaths } from '../../core/find-paths';
import type { AttachmentRecord, MessageAttributes } from '../../data/message-record';
import { deleteOnDisk, readAttachmentData } from './local-files';
import type { AttachmentWithData } from './new-attachment';

/** Fails when the file is lost or damaged. */
export async function loadAttachmentData(
  attachment: AttachmentRecord,
): Promise<AttachmentWithData> {
  if (typeof attachment.path !== 'string') {
    throw new TypeError("'attachment.path' is required");
  }
  const data = await readAttachmentData(attachment.path);
  if (data.length === 0 && attachment.size) {
    throw new Error(`A file of ${attachment.size} bytes cannot be read any more`);
  }
  // Records of thumbnails lack it, and nobody takes a file without it.
  return { ...attachment, size: attachment.size ?? data.length, data };
}

export async function deleteExternalMessageFiles({
  attachments,
  quote,
  contact,
  preview,
}: MessageAttributes): Promise<void> {
  // What a reply shows of the quoted message belongs to that one. Of older replies only the URL tells it.
  const thumbnails = (quote?.attachments ?? []).filter(
    ({ thumbnail }) => !(thumbnail?.copied || thumbnail?.objectUrl),
  );
  await deleteFilesOf({ attachments, thumbnails, contact, preview });
}

export async function deleteExternalFilesOfConversation({
  avatar,
  profileAvatar,
}: {
  readonly avatar?: { readonly path?: string } | string | null;
  readonly profileAvatar?: { readonly path?: string } | null;
}): Promise<void> {
  await deleteFilesOf({ avatar, profileAvatar });
}

/** Those that the record names, at whatever depth. */
export async function deleteFilesOf(record: object): Promise<void> {
  await Promise.all(findPaths(record).map(deleteOnDisk));
}
