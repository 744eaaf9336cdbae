/** What the buttons that hold only a picture share. Without `onClick` it is only drawn: what stands around takes the click. */
import type { CSSProperties, MouseEvent, ReactNode, Ref } from 'react';
import { styled } from 'styled-components';

/** What can be clicked has a name for screen readers. */
export type Clickable =
  | { readonly onClick: (event: MouseEvent<HTMLElement>) => void; readonly 'aria-label': string }
  | { readonly onClick?: undefined; readonly 'aria-label'?: string };

export interface IconBoxProps {
  readonly onClick?: (event: MouseEvent<HTMLElement>) => void;
  readonly 'aria-label'?: string;
  readonly id?: string;
  readonly className?: string;
  readonly style?: CSSProperties;
  /** For buttons that switch something on and off. */
  readonly 'aria-pressed'?: boolean;
  readonly tabIndex?: 0 | -1;
  readonly ref?: Ref<HTMLElement>;
}

export function IconBox({
  id,
  className,
  style,
  ref,
  onClick,
  'aria-label': label,
  'aria-pressed': isPressed,
  tabIndex,
  children,
}: IconBoxProps & { readonly children: ReactNode }) {
  const shared = { id, className, style, ref: ref as Ref<HTMLButtonElement> };
  if (!onClick) {
    return (
      <Box as="span" {...shared}>
        {children}
      </Box>
    );
  }
  return (
    <Box
      type="button"
      {...shared}
      aria-label={label}
      aria-pressed={isPressed}
      tabIndex={tabIndex}
      onClick={event => {
        event.stopPropagation();
        onClick(event);
      }}
    >
      {children}
    </Box>
  );
}

const Box = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 8px;
  color: var(--color-icon);
  display: inline-flex;
  flex: none;
  isolation: isolate;
  justify-content: center;
  padding: 0;
  position: relative;
  transition: background-color var(--default-duration), color var(--default-duration),
    filter var(--default-duration), scale 0.1s;

  &:where(button) {
    cursor: pointer;
  }

  /* A plate under the pointer, which reaches beyond a small icon. */
  &:where(button)::before {
    border-radius: inherit;
    content: '';
    inset: min(0px, 50% - 17px);
    position: absolute;
    transition: background-color var(--default-duration);
    z-index: -1;
  }
  &:where(button):hover::before {
    background: color-mix(in srgb, currentColor 12%, transparent);
  }

  &:where(button):active {
    filter: brightness(0.92);
    scale: 0.98;
  }
`;
