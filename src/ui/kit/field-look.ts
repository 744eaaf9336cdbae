/** The ground, the edge and the ring of whatever somebody writes into. */
import { css } from 'styled-components';

export const fieldLook = css`
  background: var(--color-input-background);
  border-radius: 16px;
  transition: box-shadow var(--default-duration);

  @media (forced-colors: active) {
    outline: 1px solid;
  }
  &:hover {
    box-shadow: inset 0 0 0 1px var(--color-mivra-border);
  }
  &:has(input:focus-visible, textarea:focus-visible) {
    outline: var(--focus-ring);
    outline-offset: 2px;
  }
  &.wrong {
    box-shadow: inset 0 0 0 2px var(--color-destructive);
  }
`;
