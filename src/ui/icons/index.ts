export type { IconSize, MivraIconType } from '../../state/look';
export { icons } from './icons';
export { MivraIcon, type MivraIconProps } from './MivraIcon';
export { MivraIconButton } from './MivraIconButton';
