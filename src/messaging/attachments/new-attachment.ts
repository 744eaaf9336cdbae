/** Turns a file that just came, from the user or from the network, into an encrypted one with a record of its own. */
import { log } from '../../core/log';
import type { AttachmentRecord } from '../../data/message-record';
import { IMAGE_JPEG, IMAGE_PNG, isImageTypeSupported, isVideoTypeSupported } from './kinds';
import { writeNewAttachmentData } from './local-files';
import { replaceUnicodeV2 } from './names';
import { describePicture, THUMBNAIL_SIDE } from './scaling';
import { makeVideoScreenshot } from './video-screenshot';

/** A record on its way, with the plain content. */
export type AttachmentWithData = AttachmentRecord & { readonly data: Uint8Array };

/** Whatever its bytes are: browsers look at those. */
export const THUMBNAIL_CONTENT_TYPE = IMAGE_PNG;

type Pictures = Pick<AttachmentRecord, 'width' | 'height' | 'thumbnail' | 'screenshot'>;

const NO_PICTURES: Pictures = { thumbnail: null, screenshot: null };

/** Fails only when the file cannot be written: a picture that cannot be read is a file, too. */
export async function processNewAttachment({
  data,
  ...attachment
}: AttachmentWithData): Promise<AttachmentRecord> {
  const { contentType, digest, ...others } = attachment;
  const path = await writeNewAttachmentData(data);
  return {
    ...others,
    ...(contentType !== undefined && { contentType }),
    ...(digest !== undefined && contentType !== IMAGE_JPEG && { digest }),
    ...(await makePictures(data, contentType)),
    path,
    fileName: replaceUnicodeV2(attachment.fileName ?? ''),
    size: data.length,
  };
}

async function makePictures(data: Uint8Array, contentType = ''): Promise<Pictures> {
  const blob = new Blob([data as BlobPart], { type: contentType });
  try {
    if (isImageTypeSupported(contentType)) {
      const { thumbnail, ...size } = await describePicture(blob);
      return { ...size, thumbnail: await storeThumbnail(thumbnail), screenshot: null };
    }
    if (isVideoTypeSupported(contentType)) {
      return await captureVideo(blob);
    }
  } catch (error) {
    log.error('A new attachment has no thumbnail:', error);
  }
  return NO_PICTURES;
}

async function captureVideo(video: Blob): Promise<Pictures> {
  const frame = await makeVideoScreenshot(video);
  const { thumbnail, ...size } = await describePicture(frame);
  return {
    ...size,
    thumbnail: await storeThumbnail(thumbnail),
    screenshot: { contentType: THUMBNAIL_CONTENT_TYPE, path: await storeBlob(frame), ...size },
  };
}

async function storeThumbnail(thumbnail: Blob): Promise<AttachmentRecord> {
  return {
    path: await storeBlob(thumbnail),
    contentType: THUMBNAIL_CONTENT_TYPE,
    width: THUMBNAIL_SIDE,
    height: THUMBNAIL_SIDE,
  };
}

async function storeBlob(blob: Blob): Promise<string> {
  return writeNewAttachmentData(new Uint8Array(await blob.arrayBuffer()));
}
