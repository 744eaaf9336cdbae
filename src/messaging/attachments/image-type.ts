/** Tells the type of a picture from its first bytes. */
import { toHex } from '../../core/encoding';
import { IMAGE_GIF } from './kinds';

/** In hex digits. */
const FIRST_BYTES: readonly (readonly [RegExp, contentType: string])[] = [
  [/^89504e470d0a1a0a/, 'image/png'],
  [/^ffd8ff/, 'image/jpeg'],
  [/^474946383[79]61/, 'image/gif'],
  // The file's length stands between the two marks.
  [/^52494646.{8}57454250/, 'image/webp'],
  [/^424d/, 'image/bmp'],
  [/^00000100/, 'image/x-icon'],
  [/^(49492a00|4d4d002a)/, 'image/tiff'],
];

export function sniffImageType(content: Uint8Array): string | undefined {
  const start = toHex(content.subarray(0, 12));
  return FIRST_BYTES.find(([firstBytes]) => firstBytes.test(start))?.[1];
}

export const isGif = async (content: Blob): Promise<boolean> =>
  sniffImageType(new Uint8Array(await content.slice(0, 12).arrayBuffer())) === IMAGE_GIF;
