/** Keeps what the user is about to send: as files of ours, in the size in which they go out. */
import { OstrelService } from '../../core/schema';
import type { AttachmentRecord } from '../../data/message-record';
import type { StagedAttachment } from '../../state/staged-attachments';
import { prepareOutgoingFile } from './file-pictures';
import { sniffImageType } from './image-type';
import { IMAGE_UNKNOWN } from './kinds';
import { writeNewAttachmentData } from './local-files';
import { storeNewAttachment } from './new-attachment';
import { autoScaleForThumbnail } from './scaling';

const { VOICE_MESSAGE } = OstrelService.AttachmentPointer.Flags;

export async function getFileAndStoreLocally({
  file,
  contentType,
  fileName,
  caption,
  isVoiceMessage,
}: Pick<
  StagedAttachment,
  'file' | 'contentType' | 'fileName' | 'caption' | 'isVoiceMessage'
>): Promise<AttachmentRecord> {
  const { blob, pictures } = await prepareOutgoingFile({ contentType, blob: file });
  const data = await readBytes(blob);
  const stored = await storeNewAttachment({ data, contentType, fileName }, pictures);
  return { ...stored, caption, flags: isVoiceMessage ? VOICE_MESSAGE : undefined };
}

/** The picture of a link. Gives nothing for an empty one. */
export async function getFileAndStoreLocallyImageBuffer(
  picture: Uint8Array | undefined,
): Promise<AttachmentRecord | undefined> {
  if (!picture?.length) {
    return undefined;
  }
  const contentType = sniffImageType(picture) ?? IMAGE_UNKNOWN;
  const { blob, width, height } = await autoScaleForThumbnail({
    contentType,
    blob: new Blob([picture as BlobPart], { type: contentType }),
  });
  const path = await writeNewAttachmentData(await readBytes(blob));
  return { contentType, path, width, height, size: blob.size };
}

const readBytes = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer());
