/** The button with its shapes and roles. Both are classes, so that a screen can give one a look of its own. */
import type { CSSProperties, MouseEvent, ReactNode, Ref } from 'react';
import { styled } from 'styled-components';
import { MivraButtonColor } from '../../state/look';
import { type IconSize, MivraIcon, type MivraIconProps, type MivraIconType } from '../icons';
import { MivraButtonType } from './button-look';

export { MivraButtonColor, MivraButtonType };

interface Props extends Pick<MivraIconProps, 'fillRule' | 'clipRule'> {
  readonly buttonType?: MivraButtonType;
  readonly buttonColor?: MivraButtonColor;
  readonly text?: string;
  /** Stands in the place of the text. */
  readonly children?: ReactNode;
  readonly disabled?: boolean;
  readonly onClick?: () => void;
  readonly style?: CSSProperties;
  readonly className?: string;
  /** Stands before the content, if `iconSize` is given, too. */
  readonly iconType?: MivraIconType;
  readonly iconSize?: IconSize;
  /** A bare clickable block: only the content, `style` and the click. */
  readonly icon?: boolean;
  readonly ref?: Ref<HTMLButtonElement>;
  /** For buttons without words. */
  readonly 'aria-label'?: string;
  /** Of a choice. */
  readonly 'aria-pressed'?: boolean;
}

export function MivraButton({
  buttonType = MivraButtonType.Default,
  buttonColor = MivraButtonColor.Primary,
  text,
  children,
  disabled = false,
  onClick,
  style,
  className,
  iconType,
  iconSize,
  fillRule,
  clipRule,
  icon,
  ref,
  'aria-label': label,
  'aria-pressed': isPressed,
}: Props) {
  const content = children ?? text;
  const shared = {
    ref,
    style,
    type: 'button' as const,
    tabIndex: disabled ? -1 : undefined,
    'aria-label': label,
    'aria-pressed': isPressed,
    // Not `disabled`: browsers keep the clicks on such a button from what stands around it.
    'aria-disabled': disabled || undefined,
    // The first half of a double click may have led to another screen, where the user writes now.
    onMouseDown: (event: MouseEvent) => disabled && event.detail > 1 && event.preventDefault(),
    onClick: (event: { stopPropagation(): void }) => {
      if (!disabled && onClick) {
        event.stopPropagation();
        onClick();
      }
    },
  };
  if (icon) {
    return (
      <BareButton {...shared} className={className}>
        {content}
      </BareButton>
    );
  }
  const classes = [buttonType, buttonColor, disabled && 'disabled', className];
  return (
    <Button {...shared} className={classes.filter(Boolean).join(' ')}>
      {iconType && iconSize ? (
        <MivraIcon
          iconType={iconType}
          iconSize={iconSize}
          fillRule={fillRule}
          clipRule={clipRule}
        />
      ) : null}
      {content}
    </Button>
  );
}

const BareButton = styled.button`
  background: none;
  border: 0;
  color: inherit;
  cursor: pointer;
  display: block;
  font: inherit;
  padding: 0;
  text-align: inherit;
`;

const Button = styled.button`
  align-items: center;
  background: none;
  border: 0;
  color: inherit;
  cursor: pointer;
  display: inline-flex;
  gap: 5px;
  justify-content: center;
  line-height: 1.2;
  padding: 0 20px;
  transition: background-color 0.25s, color 0.25s, filter 0.25s, box-shadow 0.25s, scale 0.1s;
  user-select: none;
  white-space: nowrap;

  &.default,
  &.default-outline {
    border-radius: 13px;
    font-size: 18px;
    font-weight: 600;
    height: 70px;
    min-width: 165px;
  }
  &.brand {
    border-radius: 16px;
    font-size: 20px;
    font-weight: 500;
    height: 60px;
    min-width: 200px;
  }
  &.medium {
    border-radius: 16px;
    font-size: 16px;
    font-weight: 400;
    height: 50px;
    min-width: 200px;
  }

  &:is(.default, .brand, .medium) {
    &.primary {
      background: var(--green-area);
      color: #fff;
    }
    &.secondary,
    &.danger {
      background: var(--color-secondary-btn-bg);
      box-shadow: inset 0 0 0 1px var(--color-mivra-border);
      color: var(--color-text);
    }
    &.danger {
      color: var(--red-word);
    }
    &.red,
    &.danger.default {
      background: var(--red-area);
      box-shadow: none;
      color: #fff;
    }
    &.success {
      background: var(--blue-area);
      color: #fff;
    }
    &.enable {
      background: var(--color-enable-btn-bg);
      color: var(--color-text);
    }
    &.enable.brand {
      background: var(--color-secondary-btn-bg);
      box-shadow: inset 0 0 0 1px var(--color-mivra-border);
      color: var(--green-word);
    }
  }

  &.default-outline.primary {
    box-shadow: inset 0 0 0 1px var(--color-button-green);
  }

  &:hover:not(.disabled) {
    &:is(.default, .brand, .medium).primary {
      background: var(--color-primary-btn-hover-bg);
    }
    &:is(.default, .brand, .medium):is(.secondary, .danger) {
      background: var(--color-secondary-btn-hover-bg);
    }
    &:is(.default, .brand, .medium).red,
    &.danger.default {
      background: var(--red-area-hover);
    }
    &.danger.brand {
      background: var(--red-area);
      box-shadow: none;
      color: #fff;
    }
    &.success {
      filter: brightness(0.8);
    }
  }
  &:active:not(.disabled) {
    filter: brightness(0.92);
    scale: 0.98;
  }

  &.disabled {
    cursor: not-allowed;
  }
  &.disabled.disabled:is(.default, .brand, .medium) {
    background: var(--color-disableBtn);
    box-shadow: none;
    color: var(--color-disableTxt);
  }
  &.disabled.disabled.default-outline {
    box-shadow: inset 0 0 0 1px var(--color-disableBtn);
    color: var(--color-disableTxt);
  }
`;
