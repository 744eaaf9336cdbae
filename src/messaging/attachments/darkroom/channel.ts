/** What the page and the darkroom say to each other. */
import type { PictureLimits } from '../picture-worker/fit-picture';

/** In pixels. */
export type PrintSize = Omit<PictureLimits, 'maxSize'>;

/** Bare pixels of four bytes each. The page need not decode them, so nothing can hide there. */
export interface Print {
  readonly width: number;
  readonly height: number;
  readonly pixels: Uint8ClampedArray<ArrayBuffer>;
}

/** Of a picture, or of the first one in a film. */
export interface PictureReport {
  readonly width: number;
  readonly height: number;
  /** One for each size that was asked for. */
  readonly prints: readonly Print[];
  /** It is a GIF that the page may show as it is. */
  readonly mayMove: boolean;
}

export interface SoundReport {
  /** One level a bar; the loudest is 1. */
  readonly peaks: number[];
  /** Seconds. */
  readonly duration: number;
}

/** What the darkroom does with a content: what it is asked for, and what it gives. */
export interface DarkroomJobs {
  readonly describePicture: { asked: readonly PrintSize[]; report: PictureReport };
  readonly describeFilm: { asked: readonly PrintSize[]; report: PictureReport };
  /** The number of bars. */
  readonly describeSound: { asked: number; report: SoundReport };
}

export type JobName = keyof DarkroomJobs;
export type Asked<Name extends JobName> = DarkroomJobs[Name]['asked'];
export type Report<Name extends JobName> = DarkroomJobs[Name]['report'];

/** Fail for what the darkroom never says by itself: a content may have taken it over. */
export const reportChecks: {
  readonly [Name in JobName]: (report: Report<Name>, asked: Asked<Name>) => Report<Name>;
} = {
  describePicture: checkPictures,
  describeFilm: checkPictures,
  describeSound({ peaks, duration }, barCount) {
    const isLevel = (peak: unknown) => isWithin(peak, 0, 1);
    return {
      peaks: demand(peaks.length === barCount && peaks.every(isLevel), [...peaks]),
      duration: demand(isWithin(duration, 0, Number.MAX_SAFE_INTEGER), duration),
    };
  },
};

function checkPictures(
  { width, height, prints, mayMove }: PictureReport,
  sizes: readonly PrintSize[],
): PictureReport {
  return {
    width: demand(isLength(width), width),
    height: demand(isLength(height), height),
    prints: sizes.map((size, index) => checkPrint(prints[index], size)),
    mayMove: mayMove === true,
  };
}

function checkPrint(print: Print | undefined, { maxWidth, maxHeight }: PrintSize): Print {
  const { width, height, pixels } = print ?? {};
  const isWhole =
    isLength(width, maxWidth) &&
    isLength(height, maxHeight) &&
    pixels instanceof Uint8ClampedArray &&
    pixels.length === 4 * width * height;
  return demand(isWhole, { width, height, pixels } as Print);
}

/** No browser knows pictures with longer sides. */
const MAX_SIDE = 2 ** 16;

const isLength = (value: unknown, longest = MAX_SIDE): value is number =>
  Number.isInteger(value) && isWithin(value, 1, longest);

const isWithin = (value: unknown, least: number, most: number): value is number =>
  typeof value === 'number' && value >= least && value <= most;

function demand<Value>(isRight: boolean, value: Value): Value {
  if (!isRight) {
    throw new TypeError('The darkroom gave a report that it never gives');
  }
  return value;
}
