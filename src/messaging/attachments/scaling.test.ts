import { afterEach, expect, test, vi } from 'vitest';
import { autoScale, autoScaleForAvatar, type MaxMeasurements } from './scaling';

const scalePicture = vi.hoisted(() => vi.fn());
vi.mock('./picture-worker/bridge', () => ({
  callPictureWorker: (_job: string, ...args: unknown[]) => scalePicture(...args),
}));
afterEach(() => scalePicture.mockReset());

const create = (contentType: string, size = 1) => ({
  contentType,
  blob: new Blob([new Uint8Array(size)], { type: contentType }),
});

test.each<[string, MaxMeasurements | undefined, object]>([
  ['of any size', undefined, { maxWidth: 4096, maxHeight: 4096, maxSize: 6e6, isSquare: false }],
  ['of a width', { maxWidth: 300 }, { maxWidth: 300, maxHeight: 4096 }],
  ['of a side', { maxSide: 50 }, { maxWidth: 50, maxHeight: 50, isSquare: true }],
  ['of few bytes', { maxSize: 1000 }, { maxSize: 1000 }],
  ['of more bytes than a message may have', { maxSize: 1e9 }, { maxSize: 6e6 }],
])('a picture %s keeps its type', async (_what, measurements, limits) => {
  const scaled = { blob: new Blob(), width: 1, height: 1 };
  scalePicture.mockResolvedValue(scaled);
  const picture = create('image/png');
  expect(await autoScale(picture, measurements)).toEqual({ contentType: 'image/png', ...scaled });
  expect(scalePicture).toHaveBeenCalledWith(
    picture.blob,
    expect.objectContaining(limits),
    undefined,
  );
});

test.each(['image/tiff', 'video/mp4', 'image/gif'])('%s stays as it is', async contentType => {
  const file = create(contentType);
  expect(await autoScale(file, { maxSide: 50 })).toBe(file);
});

test.each([
  ['with a side and a width', create('image/png'), { maxSide: 1, maxWidth: 1 }, 'maxSide'],
  ['of a large GIF', create('image/gif', 11), { maxSize: 10 }, 'required size is 10'],
])('a request %s fails', async (_what, file, measurements, message) => {
  await expect(autoScale(file, measurements)).rejects.toThrow(message);
});

test('an avatar is a PNG, a GIF or a JPEG', async () => {
  await expect(autoScaleForAvatar(create('image/webp'))).rejects.toThrow('PNG,GIF or JPEG');
});
