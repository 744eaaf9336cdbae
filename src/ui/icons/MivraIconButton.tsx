/** An icon that can be clicked. */
import { MivraIcon, type MivraIconProps } from './MivraIcon';
import { PictureButton, type PictureButtonProps } from './PictureButton';

export const MivraIconButton = ({
  onClick,
  'aria-label': label,
  'aria-pressed': isPressed,
  tabIndex,
  padding,
  ...icon
}: MivraIconProps & PictureButtonProps) => (
  <PictureButton
    aria-label={label}
    aria-pressed={isPressed}
    tabIndex={tabIndex}
    padding={padding}
    onClick={onClick}
  >
    <MivraIcon {...icon} />
  </PictureButton>
);
