/** Turns a file that just came, from the user or from the network, into an encrypted one with a record of its own. */
import type { Source } from '../../core/turns';
import type { AttachmentRecord } from '../../data/message-record';
import { describeFile, type FilePictures } from './file-pictures';
import { sniffImageType } from './image-type';
import { IMAGE_JPEG, IMAGE_PNG, IMAGE_UNKNOWN } from './kinds';
import { writeNewAttachmentData } from './local-files';
import { replaceUnicodeV2 } from './names';
import { THUMBNAIL_SIDE } from './scaling';

/** A record on its way, with the plain content. */
export type AttachmentWithData = AttachmentRecord & { readonly data: Uint8Array };

/** Whatever their bytes are: browsers look at those. */
const THUMBNAIL_CONTENT_TYPE = IMAGE_PNG;

/** Fails only when a file cannot be written: a picture that cannot be read is a file, too. */
export async function processNewAttachment(
  file: AttachmentWithData,
  source?: Source,
): Promise<AttachmentRecord> {
  const { contentType = '', data } = file;
  const blob = new Blob([data as BlobPart], { type: contentType });
  return storeNewAttachment(file, await describeFile({ contentType, blob }, source));
}

/** For whoever knows already what the file shows of itself. */
export async function storeNewAttachment(
  { data, digest, ...attachment }: AttachmentWithData,
  pictures: FilePictures | undefined,
): Promise<AttachmentRecord> {
  // First: where a full disk does not take it, its pictures must not take the rest.
  const path = await writeNewAttachmentData(data);
  return {
    ...attachment,
    // It is that of the remote file. Older versions turned photos upright, which made another one of them.
    ...(digest && attachment.contentType !== IMAGE_JPEG && { digest }),
    ...(await storePictures(pictures)),
    path,
    fileName: replaceUnicodeV2(attachment.fileName ?? ''),
    size: data.length,
  };
}

/** The picture of a link or a quote. It shows without being asked for, so only a small copy of ours is kept. */
export async function processNewThumbnail(
  { data, digest: _digest, ...picture }: AttachmentWithData,
  source?: Source,
): Promise<AttachmentRecord> {
  const contentType = sniffImageType(data) ?? IMAGE_UNKNOWN;
  const blob = new Blob([data as BlobPart], { type: contentType });
  const pictures = await describeFile({ contentType, blob }, source);
  if (!pictures?.thumbnail) {
    return { ...picture, error: true };
  }
  const { width, height, thumbnail } = pictures;
  return {
    ...picture,
    ...(await storePicture(thumbnail, { width, height })),
    size: thumbnail.size,
  };
}

async function storePictures(
  pictures: FilePictures | undefined,
): Promise<Pick<AttachmentRecord, 'width' | 'height' | 'thumbnail' | 'screenshot' | 'mayMove'>> {
  if (!pictures?.thumbnail) {
    // Nor does a size count that only the sender knows of: whoever has one is shown as it is.
    return { width: undefined, height: undefined, thumbnail: null, screenshot: null };
  }
  const { width, height, thumbnail, screenshot, mayMove } = pictures;
  const ofThumbnail = { width: THUMBNAIL_SIDE, height: THUMBNAIL_SIDE };
  return {
    width,
    height,
    ...(mayMove && { mayMove }),
    thumbnail: await storePicture(thumbnail, ofThumbnail),
    screenshot: screenshot ? await storePicture(screenshot, { width, height }) : null,
  };
}

async function storePicture(picture: Blob, size: { width: number; height: number }) {
  const path = await writeNewAttachmentData(new Uint8Array(await picture.arrayBuffer()));
  return { path, contentType: THUMBNAIL_CONTENT_TYPE, ...size };
}
