/** Small copies of a large picture. */
import { type Drawing, planDrawing } from '../../picture-worker/fit-picture';
import type { Print, PrintSize } from '../channel';

/** 8192 each way, which take a quarter of a gigabyte. */
const MAX_PIXELS = 2 ** 26;

/** A decoded picture, upright. */
export interface Negative {
  readonly width: number;
  readonly height: number;
  /** Fills the canvas. */
  draw(context: OffscreenCanvasRenderingContext2D, part: Drawing['source']): void;
}

export const makePrints = (negative: Negative, sizes: readonly PrintSize[]): Print[] =>
  sizes.map(size => {
    const { source, target } = planDrawing(negative, size);
    const { width, height } = target;
    // Drawn in this process, and not in the one that draws all windows.
    const context = new OffscreenCanvas(width, height).getContext('2d', {
      alpha: false,
      willReadFrequently: true,
    });
    if (!context) {
      throw new Error('Pictures cannot be drawn here');
    }
    // What is transparent would turn black.
    context.fillStyle = 'white';
    context.fillRect(0, 0, width, height);
    context.imageSmoothingQuality = 'medium';
    negative.draw(context, source);
    return { width, height, pixels: context.getImageData(0, 0, width, height).data };
  });

/** A small file can hold a picture that fills the memory once it is decoded. */
export function assertDecodable(width: number, height: number): void {
  if (width * height > MAX_PIXELS) {
    throw new Error(`A picture of ${width} by ${height} pixels is too large`);
  }
}
