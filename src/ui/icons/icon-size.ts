/** Sizes of icons, by name or in pixels. */
import type { IconSize } from '../../state/look';

const SIZES: Readonly<Record<string, number>> = {
  tiny: 12,
  small: 15,
  medium: 18,
  large: 22,
  huge: 30,
  huge2: 40,
  max: 80,
};
const UNKNOWN_SIZE = 20;

export function toPixels(size: IconSize | undefined): number {
  const given = size || 'medium';
  return typeof given === 'number' ? given : (SIZES[given] ?? UNKNOWN_SIZE);
}
