/** Makes a picture clickable. */
import { memo, type ReactNode } from 'react';
import { type Clickable, IconBox, type IconBoxProps } from './IconBox';

type Props = IconBoxProps & Clickable & { readonly customIcon: ReactNode };

export const CustomIconButton = memo(function CustomIconButton({ customIcon, ...box }: Props) {
  return <IconBox {...box}>{customIcon}</IconBox>;
});
