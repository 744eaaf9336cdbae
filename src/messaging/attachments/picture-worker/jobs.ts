/** What the picture worker does for the page: all decoding, scaling and encoding of pictures, one at a time. */
import {
  type DecodedPicture,
  type FittedPicture,
  fitPicture,
  type PictureLimits,
} from './fit-picture';

export interface PictureWithThumbnail {
  readonly width: number;
  readonly height: number;
  readonly thumbnail: Blob | undefined;
}

/** Why a picture could not be scaled; the user reads it. */
export interface ScalingFailure {
  readonly failure: string;
}

const NOT_READABLE: ScalingFailure = { failure: 'failed to scale image' };
const TOO_LARGE: ScalingFailure = {
  failure: 'Cannot add this attachment even after trying to scale it down.',
};

async function scalePicture(
  blob: Blob,
  limits: PictureLimits,
): Promise<FittedPicture | ScalingFailure> {
  return decodeNext(blob, async picture =>
    picture ? ((await fitPicture(blob, picture, limits)) ?? TOO_LARGE) : NOT_READABLE,
  );
}

/** Gives nothing for a picture that cannot be decoded. */
async function describePicture(
  blob: Blob,
  thumbnailLimits: PictureLimits,
): Promise<PictureWithThumbnail | undefined> {
  return decodeNext(
    blob,
    async picture =>
      picture && {
        width: picture.width,
        height: picture.height,
        thumbnail: (await fitPicture(blob, picture, thumbnailLimits))?.blob,
      },
  );
}

/** Gives a PNG. */
async function encodeFrame(frame: ImageBitmap): Promise<Blob> {
  const canvas = new OffscreenCanvas(frame.width, frame.height);
  canvas.getContext('2d')?.drawImage(frame, 0, 0);
  frame.close();
  return canvas.convertToBlob();
}

export const pictureJobs = { scalePicture, describePicture, encodeFrame };

export type PictureJobs = typeof pictureJobs;

let last: Promise<unknown> = Promise.resolve();

/** A decoded photo takes 50 MB and more, so each waits for the one before it. */
function decodeNext<Result>(
  blob: Blob,
  use: (picture: DecodedPicture | undefined) => Promise<Result>,
): Promise<Result> {
  const result = last.then(async () => {
    const bitmap = await createImageBitmap(blob).catch(() => undefined);
    try {
      return await use(bitmap && toPicture(bitmap));
    } finally {
      bitmap?.close();
    }
  });
  last = result.catch(() => {});
  return result;
}

function toPicture(bitmap: ImageBitmap): DecodedPicture {
  return {
    width: bitmap.width,
    height: bitmap.height,
    draw({ source, target }) {
      const canvas = new OffscreenCanvas(target.width, target.height);
      const context = canvas.getContext('2d', { alpha: false });
      if (!context) {
        throw new Error('Pictures cannot be drawn here');
      }
      // JPEG knows no transparency, which would turn black.
      context.fillStyle = 'white';
      context.fillRect(0, 0, target.width, target.height);
      context.imageSmoothingQuality = 'medium';
      const { x, y, width, height } = source;
      context.drawImage(bitmap, x, y, width, height, 0, 0, target.width, target.height);
      return quality => canvas.convertToBlob({ type: 'image/jpeg', quality });
    },
  };
}
