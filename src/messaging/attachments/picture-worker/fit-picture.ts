/** Brings a picture into the size and the number of bytes that its place allows. */

export interface PictureLimits {
  readonly maxWidth: number;
  readonly maxHeight: number;
  /** Bytes. */
  readonly maxSize: number;
  /** Cuts the picture to a square, which always makes a new one. */
  readonly isSquare?: boolean;
}

export interface FittedPicture {
  readonly blob: Blob;
  readonly width: number;
  readonly height: number;
}

/** A part of the source, drawn at another size. */
export interface Drawing {
  readonly source: { readonly x: number; readonly y: number } & Size;
  readonly target: Size;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/** A decoded picture, upright. */
export interface DecodedPicture extends Size {
  /** Gives a function that encodes the drawing as JPEG, with a quality between 0 and 1. */
  draw(drawing: Drawing): (quality: number) => Promise<Blob>;
}

export const BEST_QUALITY = 0.95;
const MAX_ENCODINGS = 4;

/** Gives nothing for a picture that stays too large. One that fits is left as it is. */
export async function fitPicture(
  blob: Blob,
  picture: DecodedPicture,
  limits: PictureLimits,
): Promise<FittedPicture | undefined> {
  const drawing = planDrawing(picture, limits);
  const { width, height } = drawing.target;
  const isWithinSides = width === picture.width && height === picture.height;
  if (isWithinSides && blob.size <= limits.maxSize && !limits.isSquare) {
    return { blob, width, height };
  }
  const encode = picture.draw(drawing);
  let quality = BEST_QUALITY;
  for (let encodings = 0; encodings < MAX_ENCODINGS; encodings += 1) {
    const encoded = await encode(quality);
    if (encoded.size <= limits.maxSize) {
      return { blob: encoded, width, height };
    }
    quality = (quality * limits.maxSize) / encoded.size;
  }
  return undefined;
}

/** A square shows the middle of the picture. Nothing is ever enlarged. */
export function planDrawing(
  { width, height }: Size,
  limits: Omit<PictureLimits, 'maxSize'>,
): Drawing {
  const side = Math.min(width, height);
  const source = limits.isSquare
    ? { x: (width - side) / 2, y: (height - side) / 2, width: side, height: side }
    : { x: 0, y: 0, width, height };
  const scale = Math.min(1, limits.maxWidth / source.width, limits.maxHeight / source.height);
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  return { source, target: { width: scaled(source.width), height: scaled(source.height) } };
}
