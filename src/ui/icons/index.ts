export type { IconSize } from './icon-size';
export { icons } from './icons';
export { MivraIcon, type MivraIconProps, type MivraIconType } from './MivraIcon';
export { MivraIconButton } from './MivraIconButton';
