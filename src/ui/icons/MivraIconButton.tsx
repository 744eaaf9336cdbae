/** An icon that can be clicked. */
import { type MouseEvent, memo, type Ref } from 'react';
import { styled } from 'styled-components';
import { MivraIcon, type MivraIconProps } from './MivraIcon';
import { MivraNotificationCount } from './MivraNotificationCount';

/** What can be clicked has a name for screen readers. */
export type Clickable =
  | { readonly onClick: (event: MouseEvent<HTMLElement>) => void; readonly 'aria-label': string }
  | { readonly onClick?: undefined; readonly 'aria-label'?: string };

type Props = Omit<MivraIconProps, 'rotateDuration' | 'strokeColor' | 'strokeWidth'> &
  Clickable & {
    readonly notificationCount?: number;
    readonly isHidden?: boolean;
    readonly margin?: string;
    readonly padding?: string;
    readonly btnBgColor?: string;
    readonly btnRadius?: string;
    readonly id?: string;
    readonly dataTestId?: string;
    /** For buttons that switch something on and off. */
    readonly 'aria-pressed'?: boolean;
    readonly ref?: Ref<HTMLElement>;
  };

export const MivraIconButton = memo(function MivraIconButton({
  notificationCount,
  isHidden,
  margin,
  padding,
  btnBgColor,
  btnRadius,
  id,
  dataTestId,
  onClick,
  ref,
  'aria-label': label,
  'aria-pressed': isPressed,
  ...icon
}: Props) {
  const style = {
    display: isHidden ? 'none' : undefined,
    margin,
    padding,
    background: btnBgColor,
    borderRadius: btnRadius,
  };
  const content = (
    <>
      <MivraIcon {...icon} />
      {Boolean(notificationCount) && <MivraNotificationCount count={notificationCount} />}
    </>
  );
  if (!onClick) {
    // Only drawn: the click belongs to what stands around it.
    return (
      <IconBox
        as="span"
        id={id}
        style={style}
        ref={ref as Ref<HTMLButtonElement>}
        data-testid={dataTestId}
      >
        {content}
      </IconBox>
    );
  }
  return (
    <IconBox
      type="button"
      id={id}
      style={style}
      ref={ref as Ref<HTMLButtonElement>}
      data-testid={dataTestId}
      aria-label={label}
      aria-pressed={isPressed}
      onClick={event => {
        event.stopPropagation();
        onClick(event);
      }}
    >
      {content}
    </IconBox>
  );
});

/** Shared by the buttons that hold only a picture. */
export const IconBox = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 6px;
  color: var(--color-icon);
  display: inline-flex;
  flex: none;
  justify-content: center;
  padding: 0;
  position: relative;
  transition: background-color var(--default-duration), color var(--default-duration),
    filter var(--default-duration), scale 0.1s;

  &:where(button) {
    cursor: pointer;
  }

  &:where(button):active {
    filter: brightness(0.92);
    scale: 0.98;
  }
`;
