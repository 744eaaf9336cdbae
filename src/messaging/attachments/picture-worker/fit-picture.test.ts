import { expect, test } from 'vitest';
import { type Drawing, fitPicture, type PictureLimits } from './fit-picture';

const limits: PictureLimits = { maxWidth: 4096, maxHeight: 4096, maxSize: 1000 };
const square: PictureLimits = { maxWidth: 200, maxHeight: 200, maxSize: 1000, isSquare: true };

async function shrink(
  [width, height, size]: readonly number[],
  to: PictureLimits,
  sizeOfJpeg = (quality: number) => 1000 * quality,
) {
  const blob = new Blob([new Uint8Array(size ?? 0)]);
  const qualities: number[] = [];
  let drawing: Drawing | undefined;
  const fitted = await fitPicture(
    blob,
    {
      width: width ?? 0,
      height: height ?? 0,
      draw: plan => {
        drawing = plan;
        return async quality => {
          qualities.push(quality);
          return new Blob([new Uint8Array(sizeOfJpeg(quality))]);
        };
      },
    },
    to,
  );
  return { fitted, isSame: fitted?.blob === blob, qualities, source: drawing?.source };
}

test.each([
  ['that fits', [4096, 100, 1000], limits, [4096, 100], true],
  ['with a long side', [5000, 3000, 1], limits, [4096, 2458], false],
  ['of too many bytes', [100, 100, 1001], limits, [100, 100], false],
  ['for a square', [1000, 800, 1], square, [200, 200], false],
  ['that is smaller than its square', [50, 80, 1], square, [50, 50], false],
])('a picture %s', async (_what, picture, to, [width, height], isSame) => {
  expect(await shrink(picture, to)).toMatchObject({ fitted: { width, height }, isSame });
});

test('a square shows the middle', async () => {
  const { source } = await shrink([1000, 800, 1], square);
  expect(source).toEqual({ x: 100, y: 0, width: 800, height: 800 });
});

test('the quality falls until the bytes are few enough, or four attempts are over', async () => {
  const { fitted, qualities } = await shrink([10, 10, 9999], limits, quality =>
    Math.round((2000 * quality) / 0.95),
  );
  expect(qualities).toEqual([0.95, 0.475]);
  expect(fitted?.blob.size).toBe(1000);

  const stubborn = await shrink([10, 10, 9999], limits, () => 2000);
  expect(stubborn.fitted).toBeUndefined();
  expect(stubborn.qualities).toHaveLength(4);
});
