/** Pictures in the sizes that their places allow. The picture worker does the work. */
import { MAX_ATTACHMENT_FILESIZE_BYTES } from '../../core/constants';
import { sniffImageType } from './image-type';
import { IMAGE_GIF, IMAGE_JPEG, IMAGE_PNG, IMAGE_UNKNOWN, isImage } from './kinds';
import { callPictureWorker } from './picture-worker/bridge';
import type { PictureLimits } from './picture-worker/fit-picture';

/** The GIF rule reads the blob's own type. */
export interface ScalableFile {
  readonly contentType: string;
  readonly blob: Blob;
}

export interface ScaledFile extends ScalableFile {
  /** Absent for what was not scaled. */
  readonly width?: number;
  readonly height?: number;
}

/** `maxSide` asks for a square, and excludes the other sides. Sizes are in bytes. */
export interface MaxMeasurements {
  readonly maxSize?: number;
  readonly maxWidth?: number;
  readonly maxHeight?: number;
  readonly maxSide?: number;
}

/** No picture with a longer side is shown. */
export const ATTACHMENT_DEFAULT_MAX_SIDE = 4096;
export const THUMBNAIL_SIDE = 200;

const THUMBNAIL_LIMITS: MaxMeasurements = { maxSide: THUMBNAIL_SIDE, maxSize: 200 * 1000 };
const AVATAR_LIMITS: MaxMeasurements = { maxSide: 640, maxSize: 1000 * 1024 };

/** Browsers decode no TIFF, and SVG drawings have any size. */
const NEVER_SCALED: ReadonlySet<string> = new Set(['image/tiff', 'image/svg+xml']);

/** The content type stays, although a scaled picture is a JPEG. */
export async function autoScale(
  file: ScalableFile,
  maxMeasurements: MaxMeasurements = {},
): Promise<ScaledFile> {
  const { contentType, blob } = file;
  if (!isImage(contentType) || NEVER_SCALED.has(contentType)) {
    return file;
  }
  const limits = toLimits(maxMeasurements);
  if (blob.type === IMAGE_GIF) {
    // A scaled one would stand still.
    if (blob.size > limits.maxSize) {
      throw new Error(gifIsTooLarge(limits));
    }
    return file;
  }
  const scaled = await callPictureWorker('scalePicture', blob, limits);
  if ('failure' in scaled) {
    throw new Error(scaled.failure);
  }
  return { contentType, ...scaled };
}

export async function autoScaleForAvatar(file: ScalableFile): Promise<ScaledFile> {
  if (![IMAGE_PNG, IMAGE_GIF, IMAGE_JPEG].includes(file.contentType)) {
    throw new Error('Cannot autoScaleForAvatar another file than PNG,GIF or JPEG.');
  }
  return autoScale(file, AVATAR_LIMITS);
}

/** The GIF of a contact is taken whatever its size. */
export async function autoScaleForIncomingAvatar(content: Uint8Array): Promise<ScaledFile> {
  const contentType = sniffImageType(content) ?? IMAGE_UNKNOWN;
  const blob = new Blob([content as BlobPart], { type: contentType });
  return contentType === IMAGE_GIF
    ? { contentType, blob }
    : autoScale({ contentType, blob }, AVATAR_LIMITS);
}

export async function autoScaleForThumbnail(file: ScalableFile): Promise<ScaledFile> {
  return autoScale(file, THUMBNAIL_LIMITS);
}

/** The size of a picture and its thumbnail. Fails when it has none. */
export async function describePicture(
  blob: Blob,
): Promise<{ readonly width: number; readonly height: number; readonly thumbnail: Blob }> {
  const limits = toLimits(THUMBNAIL_LIMITS);
  const isGif = blob.type === IMAGE_GIF;
  if (isGif && blob.size > limits.maxSize) {
    throw new Error(gifIsTooLarge(limits));
  }
  const picture = await callPictureWorker('describePicture', blob, limits);
  const thumbnail = isGif ? blob : picture?.thumbnail;
  if (!picture || !thumbnail) {
    throw new Error('A picture cannot be read');
  }
  return { ...picture, thumbnail };
}

function toLimits({ maxSize, maxWidth, maxHeight, maxSide }: MaxMeasurements): PictureLimits {
  if (maxSide && (maxWidth || maxHeight)) {
    throw new Error('Cannot have maxSide and another dimension set together');
  }
  return {
    maxWidth: maxWidth ?? maxSide ?? ATTACHMENT_DEFAULT_MAX_SIDE,
    maxHeight: maxHeight ?? maxSide ?? ATTACHMENT_DEFAULT_MAX_SIDE,
    maxSize: Math.min(maxSize ?? MAX_ATTACHMENT_FILESIZE_BYTES, MAX_ATTACHMENT_FILESIZE_BYTES),
    isSquare: Boolean(maxSide),
  };
}

const gifIsTooLarge = ({ maxSize }: PictureLimits) =>
  `GIF is too large, required size is ${maxSize}`;
