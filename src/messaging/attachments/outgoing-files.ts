/** Keeps what the user is about to send: as files of ours, in the size in which they go out. */
import { fewAtATime } from '../../core/promises';
import { OstrelService } from '../../core/schema';
import type { AttachmentRecord } from '../../data/message-record';
import type { StagedAttachment } from '../../state/staged-attachments';
import { prepareOutgoingFile } from './file-pictures';
import { sniffImageType } from './image-type';
import { IMAGE_UNKNOWN } from './kinds';
import { writeNewAttachmentData } from './local-files';
import { storeNewAttachment } from './new-attachment';
import { autoScaleForThumbnail } from './scaling';
import { deleteFilesOf } from './stored-files';

const { VOICE_MESSAGE } = OstrelService.AttachmentPointer.Flags;

type OutgoingFile = Pick<
  StagedAttachment,
  'file' | 'contentType' | 'fileName' | 'caption' | 'isVoiceMessage'
>;

/** Thirty photos together would fill the memory. */
const MOST_AT_ONCE = 3;

/** All or none: on a full disk, what goes nowhere would take the rest. */
export async function storeOutgoingFiles(
  files: readonly OutgoingFile[],
): Promise<AttachmentRecord[]> {
  const inTurn = fewAtATime(MOST_AT_ONCE);
  const outcomes = await Promise.allSettled(
    files.map(file => inTurn(() => getFileAndStoreLocally(file))),
  );
  const stored = outcomes.flatMap(it => (it.status === 'fulfilled' ? it.value : []));
  const failed = outcomes.find(it => it.status === 'rejected');
  if (failed) {
    await deleteFilesOf(stored);
    throw failed.reason;
  }
  return stored;
}

export async function getFileAndStoreLocally({
  file,
  contentType,
  fileName,
  caption,
  isVoiceMessage,
}: OutgoingFile): Promise<AttachmentRecord> {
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
