/** The size of texts in chats, as the user set it. */
import { getSettingValue } from '../../data/settings';

const GROWTH = new Map<unknown, number>([
  [undefined, 0],
  ['Small', 0],
  ['Medium', 2],
]);

/** Takes and gives pixels. */
export const FontSizeChanger = (size: number): number =>
  size + (GROWTH.get(getSettingValue('font-size-setting')) ?? 4);
