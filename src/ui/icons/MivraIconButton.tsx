/** An icon that can be clicked. */

import { CustomIconButton, type CustomIconButtonProps } from './CustomIconButton';
import { MivraIcon, type MivraIconProps } from './MivraIcon';

export const MivraIconButton = ({
  onClick,
  'aria-label': label,
  'aria-pressed': isPressed,
  tabIndex,
  padding,
  ...icon
}: MivraIconProps & CustomIconButtonProps) => (
  <CustomIconButton
    aria-label={label}
    aria-pressed={isPressed}
    tabIndex={tabIndex}
    padding={padding}
    onClick={onClick}
  >
    <MivraIcon {...icon} />
  </CustomIconButton>
);
