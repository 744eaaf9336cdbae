/** Pictures, also those that move. */
import { sniffImageType } from '../../image-type';
import { IMAGE_GIF } from '../../kinds';
import type { PictureReport, PrintSize } from '../channel';
import { assertDecodable, makePrints } from './prints';

/**
 * Of a GIF that is shown as it is, 1024 each way. While it shows, the browser decodes all its pixels up to 50 times a second:
 * two of the largest make the window stand still.
 */
const MAX_MOVING_PIXELS = 2 ** 20;
/** Of all its frames together. */
const MAX_PIXELS_OVER_TIME = 2 ** 28;
/** Six minutes. The browser remembers half a kilobyte for each one. */
const MAX_FRAMES = 10_000;

export async function describePicture(
  content: Blob,
  sizes: readonly PrintSize[],
): Promise<PictureReport> {
  const data = await content.arrayBuffer();
  // Browsers look at the content, too, and know kinds that we never show.
  const type = sniffImageType(new Uint8Array(data));
  if (!type) {
    throw new Error('A file is no picture of a known kind');
  }
  const picture = new Blob([data], { type });
  const header = await readHeader(picture);
  assertDecodable(header.naturalWidth, header.naturalHeight);
  const bitmap = await createImageBitmap(picture);
  const { width, height } = bitmap;
  const prints = makePrints(
    {
      width,
      height,
      draw(context, part) {
        const { canvas } = context;
        const { x, y } = part;
        context.drawImage(bitmap, x, y, part.width, part.height, 0, 0, canvas.width, canvas.height);
      },
    },
    sizes,
  );
  bitmap.close();
  // A damaged one has its first frame at least.
  const mayMove = type === IMAGE_GIF && (await isHarmless(data, width * height).catch(() => false));
  return { width, height, prints, mayMove };
}

/** The browser reads the size without decoding the rest. */
async function readHeader(picture: Blob): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(picture);
  const image = new Image();
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve;
      image.onerror = () => reject(new Error('A picture cannot be read'));
      image.src = url;
    });
  } finally {
    URL.revokeObjectURL(url);
  }
  return image;
}

/** Decodes all frames, as the page will. */
async function isHarmless(data: ArrayBuffer, pixels: number): Promise<boolean> {
  if (pixels > MAX_MOVING_PIXELS) {
    return false;
  }
  const decoder = new ImageDecoder({ data, type: IMAGE_GIF });
  try {
    await decoder.tracks.ready;
    await decoder.completed;
    const frameCount = decoder.tracks.selectedTrack?.frameCount ?? Number.POSITIVE_INFINITY;
    if (frameCount > MAX_FRAMES || frameCount * pixels > MAX_PIXELS_OVER_TIME) {
      return false;
    }
    for (let frameIndex = 0; frameIndex < frameCount; frameIndex += 1) {
      const { image } = await decoder.decode({ frameIndex });
      image.close();
    }
    return true;
  } finally {
    decoder.close();
  }
}
