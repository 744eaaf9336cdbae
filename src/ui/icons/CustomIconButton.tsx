/** What the buttons that hold only a picture share. */
import type { MouseEvent, ReactNode } from 'react';
import { styled } from 'styled-components';

export interface CustomIconButtonProps {
  readonly onClick: (event: MouseEvent<HTMLElement>) => void;
  /** The picture says nothing to who only hears the window. */
  readonly 'aria-label': string;
  /** For buttons that switch something on and off. */
  readonly 'aria-pressed'?: boolean;
  readonly tabIndex?: 0 | -1;
  readonly padding?: string;
}

export const CustomIconButton = ({
  onClick,
  padding,
  ...rest
}: CustomIconButtonProps & { readonly children: ReactNode }) => (
  <Button
    type="button"
    style={{ padding }}
    onClick={event => {
      event.stopPropagation();
      onClick(event);
    }}
    {...rest}
  />
);

const Button = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 8px;
  color: var(--color-icon);
  cursor: pointer;
  display: inline-flex;
  flex: none;
  isolation: isolate;
  justify-content: center;
  padding: 0;
  position: relative;
  transition: background-color var(--default-duration), color var(--default-duration),
    filter var(--default-duration), scale 0.1s;

  /* A plate under the pointer, which reaches beyond a small icon. */
  &::before {
    border-radius: inherit;
    content: '';
    inset: min(0px, 50% - 17px);
    position: absolute;
    transition: background-color var(--default-duration);
    z-index: -1;
  }
  &:hover::before {
    background: color-mix(in srgb, currentColor 12%, transparent);
  }

  &:active {
    filter: brightness(0.92);
    scale: 0.98;
  }
`;
