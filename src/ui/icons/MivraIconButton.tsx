/** An icon that can be clicked. */
import { memo } from 'react';
import { type Clickable, IconBox, type IconBoxProps } from './IconBox';
import { MivraIcon, type MivraIconProps } from './MivraIcon';
import { MivraNotificationCount } from './MivraNotificationCount';

type Props = Omit<MivraIconProps, 'rotateDuration' | 'strokeColor' | 'strokeWidth'> &
  Omit<IconBoxProps, 'className' | 'style'> &
  Clickable & {
    readonly notificationCount?: number;
    readonly isHidden?: boolean;
    readonly margin?: string;
    readonly padding?: string;
    readonly btnBgColor?: string;
    readonly btnRadius?: string;
  };

export const MivraIconButton = memo(function MivraIconButton({
  notificationCount,
  isHidden,
  margin,
  padding,
  btnBgColor,
  btnRadius,
  id,
  onClick,
  ref,
  'aria-label': label,
  'aria-pressed': isPressed,
  tabIndex,
  ...icon
}: Props) {
  return (
    <IconBox
      id={id}
      style={{
        display: isHidden ? 'none' : undefined,
        margin,
        padding,
        background: btnBgColor,
        borderRadius: btnRadius,
      }}
      ref={ref}
      aria-label={label}
      aria-pressed={isPressed}
      tabIndex={tabIndex}
      onClick={onClick}
    >
      <MivraIcon {...icon} />
      {Boolean(notificationCount) && <MivraNotificationCount count={notificationCount} />}
    </IconBox>
  );
});
